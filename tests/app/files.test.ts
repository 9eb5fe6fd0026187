import { readFileSync } from 'node:fs';
import { PDFDocument } from '@cantoo/pdf-lib';
import type { Locator, Page } from 'playwright-core';
import sharp from 'sharp';
import { afterAll, beforeAll, describe, expect, test } from 'vitest';
import type { Row } from '../../src/schema/tables.ts';
import type { RunningApplication } from '../support/application.ts';
import { showOwnPage } from '../support/own-page.ts';
import { callService, showModule, startSampleApplication } from '../support/sample-application.ts';

let application: RunningApplication;
let page: Page;
const asked: string[] = [];

beforeAll(async () => {
  application = await startSampleApplication();
  page = application.page;
  page.on('request', request => asked.push(request.url()));
  await showModule(page, 'vendors');
});
afterAll(() => application?.close());

/** A PDF as the program itself prints it. */
async function printed(html: string): Promise<Buffer> {
  const { data } = await callService<{ data: { filePath: string } }>(page, 'renderPdfToTemp', { html });
  return readFileSync(data.filePath);
}

async function locked(): Promise<Buffer> {
  const file = await PDFDocument.create();
  file.addPage();
  file.encrypt({ userPassword: 'secret', ownerPassword: 'more secret' });
  return Buffer.from(await file.save());
}

/** A black square as scanners store it, and no text. */
const SCAN = `%PDF-1.5
1 0 obj <</Type/Catalog/Pages 2 0 R>> endobj
2 0 obj <</Type/Pages/Kids[3 0 R]/Count 1>> endobj
3 0 obj <</Type/Page/Parent 2 0 R/MediaBox[0 0 200 200]/Resources<</XObject<</I 5 0 R>>>>/Contents 4 0 R>> endobj
4 0 obj <</Length 26>> stream
100 0 0 100 50 50 cm /I Do
endstream endobj
5 0 obj <</Type/XObject/Subtype/Image/Width 64/Height 64/BitsPerComponent 1/ColorSpace/DeviceGray/Filter[/ASCIIHexDecode/JBIG2Decode]/Length 165>> stream
000000003000010000001300000040000000400000000000000000400000000000012600010000002900000040000000400000000000000000040126a0786ffffffffffffffffffffffffffffffff8008008>
endstream endobj
trailer <</Root 1 0 R>>
%%EOF`;

interface Sent {
  name: string;
  buffer: Buffer;
}

/** Drops files as they come from the desktop. */
async function drop(on: Locator, files: Sent[]): Promise<void> {
  const carried = await page.evaluateHandle(
    given => {
      const transfer = new DataTransfer();
      for (const { name, bytes } of given) transfer.items.add(new File([Uint8Array.from(atob(bytes), sign => sign.charCodeAt(0))], name));
      return transfer;
    },
    files.map(({ name, buffer }) => ({ name, bytes: buffer.toString('base64') })),
  );
  await on.dispatchEvent('drop', { dataTransfer: carried });
}

const notice = (text: string) => page.locator('[data-sonner-toast]', { hasText: text });
const preview = (name: string) => page.getByRole('dialog', { name, exact: true });
const isBlackInTheMiddle = () =>
  page.locator('.pdf-viewer canvas').evaluate((canvas: HTMLCanvasElement) => {
    const [red] = canvas.getContext('2d')!.getImageData(canvas.width / 2, canvas.height / 2, 1, 1).data;
    return red === 0;
  });

test('files dropped on a project are filed by their names and shown in the program', async () => {
  const contract = await printed(['One', 'Two', 'Three'].map(text => `<h1 style="break-after: page">${text}</h1>`).join(''));
  const photo = await sharp({ create: { width: 40, height: 30, channels: 3, background: 'red' } })
    .png()
    .toBuffer();
  await page.getByRole('button', { name: 'Project documents' }).click();
  const panel = page.getByRole('dialog').locator('.attachments');
  await drop(panel, [
    { name: 'CCDC 2 Contract.pdf', buffer: contract },
    { name: 'North wall.png', buffer: photo },
    { name: 'Permit conditions.txt', buffer: Buffer.from('None') },
    { name: 'Scan.pdf', buffer: Buffer.from(SCAN) },
  ]);
  await notice('Attached 4 files').waitFor();
  const row = (name: string) => panel.getByRole('row').filter({ hasText: name });
  const types = ['CCDC 2 Contract.pdf', 'North wall.png', 'Permit conditions.txt'].map(name =>
    row(name).getByLabel('Change document type'),
  );
  expect(await Promise.all(types.map(type => type.inputValue()))).toEqual(['contract', 'general', 'permit']);

  expect(asked.filter(address => /\/pdf/.test(address))).toEqual([]);
  await panel.getByRole('button', { name: 'CCDC 2 Contract.pdf' }).click();
  const contractShown = preview('CCDC 2 Contract.pdf');
  await contractShown.getByText('1 / 3').waitFor();
  await contractShown.locator('canvas').waitFor();
  await page.keyboard.press('ArrowLeft');
  for (let times = 0; times < 4; times++) await page.keyboard.press('PageDown');
  await contractShown.getByText('3 / 3').waitFor();
  await page.keyboard.press('Escape');
  await contractShown.waitFor({ state: 'detached' });

  await row('Scan.pdf').getByRole('button', { name: 'Preview' }).click();
  await expect.poll(isBlackInTheMiddle).toBe(true);
  await page.keyboard.press('Escape');

  await panel.getByRole('button', { name: 'North wall.png' }).click();
  const picture = preview('North wall.png').getByRole('img', { name: 'North wall.png' });
  await expect.poll(() => picture.evaluate((shown: HTMLImageElement) => shown.naturalWidth)).toBe(40);
  await page.keyboard.press('Escape');

  await panel.getByRole('button', { name: 'Permit conditions.txt' }).click();
  await expect.poll(() => application.output()).toMatch(/\[desktop\] open .*Permit conditions\.txt/);
});

test.each([
  ['Locked.pdf', locked, 'Failed to load PDF: it is protected with a password'],
  ['Damaged.pdf', async () => Buffer.from('%PDF-1.7 and then nothing'), 'Failed to load PDF: the file is damaged or is no PDF'],
  ['Torn.pdf', async () => Buffer.from(SCAN.replace('/Root', ')/Root')), 'Failed to load PDF: the file is damaged or is no PDF'],
  ['Coded.pdf', async () => Buffer.from(SCAN.replace('/Root', '/Encrypt<</Filter/Other>>/Root')), 'PDF: its encryption is not supported'],
  ['Damaged.png', async () => Buffer.from('no picture'), 'The picture is damaged'],
])('%s ends in a clear text', async (name, file, text) => {
  await drop(page.locator('.attachments'), [{ name, buffer: await file() }]);
  await page.locator('.attachments').getByRole('button', { name, exact: true }).click();
  await preview(name).getByText(text).waitFor();
  await page.keyboard.press('Escape');
});

test('closing a PDF that never ends to draw itself stops its worker', async () => {
  const paint = '/Pattern cs /P scn 0 0 200 200 re f ';
  const pattern = `/Type/Pattern/PatternType 1/PaintType 1/TilingType 1/BBox[0 0 9 9]/XStep 9/YStep 9/Resources<</Pattern<</P 5 0 R>>>>`;
  const buffer = SCAN.replace('/XObject<</I 5', '/Pattern<</P 5')
    .replace('100 0 0 100 50 50 cm /I Do', paint)
    .replace(/5 0 obj [\s\S]*endstream/, `5 0 obj <<${pattern}/Length 72>> stream\n${paint}${paint}\nendstream`);
  await drop(page.locator('.attachments'), [{ name: 'Endless.pdf', buffer: Buffer.from(buffer) }]);
  await page.locator('.attachments').getByRole('button', { name: 'Endless.pdf', exact: true }).click();
  await preview('Endless.pdf').locator('canvas').waitFor();
  expect(page.workers()).toHaveLength(1);
  await page.keyboard.press('Escape');
  await expect.poll(() => page.workers().length).toBe(0);
});

describe('an invoice', () => {
  const review = () => page.getByRole('dialog', { name: 'Review Extracted Data' });
  const upload = async (name: string, buffer: Buffer) => {
    const chooser = page.waitForEvent('filechooser');
    await page.getByRole('button', { name: 'Upload Invoice' }).click();
    await (await chooser).setFiles({ name, buffer, mimeType: '' });
  };
  beforeAll(() => showOwnPage(page, new URL('../support/bill-page.tsx', import.meta.url).pathname));

  test('fills in the vendor bill, after a look at what was read', async () => {
    const invoice = await printed(`<style>td { padding: 4px 40px 4px 0 }</style><h2>Peel Roofing Supply Ltd.</h2>
      <table><tr><td>Date<td>Invoice #</tr><tr><td>2026-03-14<td>PR-20418</tr></table>
      <table><tr><td>Description<td>Amount</tr><tr><td>Cap sheet<td>4,408.00</tr><tr><td>Subtotal<td>4,408.00</tr>
      <tr><td>GST 5%<td>220.40</tr><tr><td>PST 7%<td>308.56</tr><tr><td>Total<td>$4,936.96</tr></table>`);
    await upload('Invoice.pdf', invoice);
    await review().getByLabel('Description').fill('Cap sheet, white');
    await review().getByRole('button', { name: 'Apply to Form' }).click();
    await drop(page.getByLabel('Invoice Document'), [{ name: 'Invoice.pdf', buffer: invoice }]);
    await page.getByRole('button', { name: 'Remove file' }).waitFor();
    await page.getByRole('button', { name: 'Save', exact: true }).click();
    await notice('Bill saved').waitFor();
    const { data } = await callService<{ data: Row<'invoices'>[] }>(page, 'getInvoices', 1);
    const bill = data.find(one => one.invoice_number === 'PR-20418');
    expect(bill).toMatchObject({
      ...{ vendor_name: 'Peel Roofing Supply Ltd.', invoice_date: '2026-03-14', description: 'Cap sheet, white' },
      ...{ amount: 4408, tax_amount: 528.96 },
    });
    // A record keeps its document, also when it was dropped from somewhere.
    expect(bill!.file_path).toMatch(/library.files.*Invoice\.pdf$/);
  });

  test('brings its lines, when it is a spreadsheet', async () => {
    const { Workbook } = await import('exceljs');
    const book = new Workbook();
    book.addWorksheet('Invoice').addRows([
      ['Invoice #', 'Invoice Date', 'Description', 'Qty', 'Unit Price', 'Total'],
      ['A-7', new Date('2026-03-14'), 'Cap sheet', 40, 92.5, { formula: 'D2*E2', result: 3700 }],
      ['A-7', new Date('2026-03-14'), 'Primer', 6, 118, 708],
    ]);
    await upload('Invoice.xlsx', Buffer.from(await book.xlsx.writeBuffer()));
    await review().getByText('Line Items (2)').waitFor();
    expect(await review().getByLabel('Amount ($)').inputValue()).toBe('4,408.00');
    expect(await review().getByLabel('Date').inputValue()).toBe('2026-03-14');
    await page.keyboard.press('Escape');
  });

  test('that cannot be read shows the reason', async () => {
    await upload('Locked.pdf', await locked());
    await notice('Could not extract data: it is protected with a password').waitFor();
    await upload('Old.xls', Buffer.from('An old workbook'));
    await notice('Could not extract data: it is no Excel workbook').waitFor();
    await upload('Scan.pdf', Buffer.from(SCAN));
    await review().getByText('There is no text in this document').waitFor();
    await page.keyboard.press('Escape');
  });
});
