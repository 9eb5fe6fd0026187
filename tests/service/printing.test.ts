/*
 * Drives the printing and document calls of the service against a test window and checks what
 * reaches the screen or the disk. One service and one data folder are shared by the tests here and
 * closed after the last, so files written by one test are there for the next. Answers for the save
 * dialog are queued with window.choose before the call that uses them, and window.opened tells
 * afterwards what was shown.
 */
import { linkSync, mkdirSync, readdirSync, readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { pathToFileURL } from 'node:url';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { desktop } from '../../src/service/core/desktop.ts';
import { data } from '../support/answer.ts';
import { startService, type TestService } from '../support/service.ts';

let service: TestService;
beforeAll(async () => {
  service = await startService();
  mkdirSync(desktop().folders.temp, { recursive: true });
});
afterAll(() => service.close());

const page = (body: string) => `<!doctype html><html><HEAD lang="en"><title>Bill</title></HEAD><body>${body}</body></html>`;
const inside = (name: string) => join(service.userData, name);

test('a document for the printer loads nothing, asks to print once, and carries the pictures of files that it may show', async () => {
  const logo = inside('logo (1).png');
  writeFileSync(logo, 'picture');
  // The brackets are percent-encoded because pathToFileURL leaves them as they are, so the picture
  // is found only if the address is decoded. The second picture lies outside the data folder and
  // becomes the empty "data:,". The space in "window.print ()" must not hide the wish to print.
  const html = page(
    `<img src="${pathToFileURL(logo).href.replace('(', '%28').replace(')', '%29')}"><img src="file:///etc/hostname.png"><script>window.print ()</script>`,
  );
  const asked: { print?: boolean; bounds?: object }[] = [];
  const { showDocument } = desktop();
  // Records each request and passes it on, so the real document still opens and asked keeps the
  // order of calls.
  desktop().showDocument = async shown => {
    asked.push(shown);
    await showDocument(shown);
  };
  expect(await data(service.api.openPrintWindow({ html, landscape: true }))).toEqual({ ok: true });
  expect(asked[0]).toMatchObject({ print: true, bounds: { width: 1100 } });
  const shown = service.window.opened.at(-1)!;
  expect(shown).toMatch(/<HEAD lang="en"><meta http-equiv="Content-Security-Policy" content="default-src 'none';[^>]*><script>/);
  expect(shown).toContain(`<img src="data:image/png;base64,${Buffer.from('picture').toString('base64')}"><img src="data:,">`);

  await data(service.api.openPrintWindow({ html: page('') }));
  expect(asked[1]!.print).toBe(false);
});

test('a PDF is saved where the user says and opened; a closed dialog saves nothing, a refused write says so', async () => {
  const { api, window } = service;
  const path = inside('Bill.pdf');
  window.choose(path);
  expect(await data(api.htmlToPDF({ html: page('x'), defaultName: 'Bill.pdf' }))).toBe(path);
  expect(readFileSync(path, 'latin1')).toMatch(/^%PDF/);
  expect(window.opened.at(-1)).toBe(path);

  // Two answers in order: null stands for the closed dialog, the path for a folder that does not
  // exist.
  window.choose(null, inside('no such folder/Bill.pdf'));
  expect(await data(api.htmlToPDF({ html: page('x') }))).toBeNull();
  await expect(data(api.htmlToPDF({ html: page('x') }))).rejects.toThrow(
    '"Bill.pdf" could not be saved: the file or its folder is not there',
  );
  await expect(data(api.htmlToPDF({ html: 5 as never }))).rejects.toThrow('invalid_html');
});

test('a PDF for a message lies in the temporary folder under a name that any system takes', async () => {
  const { filePath } = await data(service.api.renderPdfToTemp({ html: page('x'), name: 'Invoice 12/2026: Smith?' }));
  expect(filePath).toMatch(/hbk-\d+-Invoice 12_2026_ Smith_$/);
  // Holds only if the tests before this one left nothing in the temporary folder.
  expect(readdirSync(desktop().folders.temp).map(name => join(desktop().folders.temp, name))).toEqual([filePath]);
});

test('a Word document keeps its extension and encoding, replaces an old one as a whole, and has a size limit', async () => {
  const { api, window } = service;
  writeFileSync(inside('Contract.txt.doc'), 'old');
  // A second name for the same file content. Writing into the old file would change old.doc too;
  // it still reads "old" below because a new file takes the place of the old one.
  linkSync(inside('Contract.txt.doc'), inside('old.doc'));
  window.choose(inside('Contract.txt'));
  const path = await data(api.saveWordDoc({ html: '<p>Île</p>', defaultName: 'a/b.docx' }));
  expect(path).toBe(inside('Contract.txt.doc'));
  expect(readFileSync(path!, 'utf8')).toBe('\ufeff<p>Île</p>');
  expect(readFileSync(inside('old.doc'), 'utf8')).toBe('old');
  // Each é takes two bytes in UTF-8, so this text is 22 MiB although it has 11 Mi characters.
  await expect(data(api.saveWordDoc({ html: 'é'.repeat(11 * 1024 * 1024) }))).rejects.toThrow('document too large');
});
