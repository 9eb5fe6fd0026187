import { existsSync, mkdirSync, writeFileSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { afterEach, beforeAll, beforeEach, expect, it } from 'vitest';
import { database, rows, run } from '../../src/service/core/database.ts';
import { insertRow } from '../../src/service/core/writer.ts';
import { data } from '../support/answer.ts';
import { buildPdfReader, cornersPage, pdfOf } from '../support/drawing.ts';
import { startService, type TestService } from '../support/service.ts';

const PLAN = pdfOf([cornersPage({ rotate: 90 }), cornersPage()]);

let service: TestService;
let drawings: TestService['api']['drawings'];
beforeAll(buildPdfReader);
beforeEach(async () => {
  service = await startService();
  drawings = service.api.drawings;
});
afterEach(() => service.close());

function file(name: string, content: string | Buffer = PLAN): string {
  writeFileSync(join(service.userData, name), content);
  return join(service.userData, name);
}

async function upload(name = 'A-101.pdf', content?: string) {
  const answer = await drawings.uploadSet(7, file(name, content));
  if (!answer.ok) throw new Error(answer.error);
  return { ...answer, sheet: (await data(drawings.listSheets(answer.setId)))[0]! };
}

const uploadNotices = () => service.window.notices.filter(({ name }) => name.startsWith('drawings:'));

it('an upload keeps the PDF whole as one sheet and reports progress', async () => {
  const { setId, pageCount, sheet } = await upload();
  expect(pageCount).toBe(2);
  expect(sheet).toMatchObject({ sheet_number: 'A-101', discipline: null, width_pt: 600, height_pt: 400 });
  expect(await data(drawings.listSets(7))).toMatchObject([{ id: setId, project_id: '7', name: 'A-101', total_bytes: PLAN.length }]);
  expect(await data(drawings.getSheetPdf(sheet.id))).toEqual(new Uint8Array(PLAN));
  expect(uploadNotices().map(({ payload }) => payload)).toEqual([
    { setId, phase: 'copying', current: 0, total: 1 },
    { setId, phase: 'indexing', current: 1, total: 1 },
    { setId, sheetCount: 1, pageCount: 2 },
  ]);

  const damaged = await upload('Scan.PDF', 'no drawing');
  expect(damaged).toMatchObject({ pageCount: 1, sheet: { sheet_number: 'Scan.PDF', width_pt: 612, height_pt: 792 } });
});

it('an upload that is refused or interrupted leaves no set, one that fails later a failed set', async () => {
  const refusals: [project: number | string, path: string, error: string][] = [
    [0, file('a.pdf'), 'projectId required'],
    [7, '', 'filePath required'],
    [7, service.userData, `Source PDF not found: ${service.userData}`],
    [7, file('spec.docx'), 'Drawings must be PDF files. Got: .docx'],
    ['../..', file('a.pdf'), 'path_traversal'],
  ];
  for (const [project, path, error] of refusals) {
    expect(await drawings.uploadSet(project, path)).toMatchObject({ ok: false, error: expect.stringContaining(error) });
  }
  const unfinished = drawings.uploadSet(7, file('a.pdf'));
  await expect.poll(() => uploadNotices().at(-1)).toMatchObject({ payload: { phase: 'indexing' } });
  expect(rows('select id from drawing_sets')).toEqual([]);
  expect(await unfinished).toMatchObject({ ok: true });
  run('delete from drawing_sets');

  database().exec("create trigger refuse before insert on drawing_sheets begin select raise(abort, 'disk trouble'); end");
  expect(await drawings.uploadSet(7, file('a.pdf'))).toEqual({ ok: false, error: 'disk trouble' });
  expect(await data(drawings.listSets(7))).toMatchObject([{ status: 'failed' }]);
  expect(uploadNotices().at(-1)).toMatchObject({ name: 'drawings:upload-error', payload: { error: 'disk trouble' } });
});

it('publishing supersedes the same number within the set only, and lists filter', async () => {
  const { setId, sheet } = await upload();
  const otherSet = await upload();
  insertRow('drawing_sheets', { ...sheet, id: 'revised' });
  await data(drawings.updateSheetNumber('revised', 'A-101', 'Ground Floor', 'Architectural'));

  expect(await data(drawings.publishCurrent(7, ['gone', 'revised']))).toEqual({ promoted: ['revised'], superseded: [sheet.id] });
  await data(drawings.publishCurrent(7, ['revised']));
  expect(rows('select project_id, sheet_id from drawing_versions')).toEqual([{ project_id: '7', sheet_id: 'revised' }]);
  expect(await data(drawings.getSheet(otherSet.sheet.id))).toMatchObject({ is_current: 1 });

  const listed = async (options?: Parameters<typeof drawings.listSheets>[1]) => (await data(drawings.listSheets(setId, options))).length;
  expect(await listed()).toBe(1);
  expect(await listed({ currentOnly: false })).toBe(2);
  expect(await listed({ currentOnly: false, search: 'GROUND' })).toBe(1);
  expect(await listed({ discipline: 'Civil' })).toBe(0);
});

it('markups are replaced and deleted, and pins join only real deficiency ids', async () => {
  const { sheet } = await upload();
  const { markupId } = await data(drawings.saveMarkup(sheet.id, { type: 'comment', x: 0.5, y: 0.5, text: 'First' }));
  await data(drawings.saveMarkup(sheet.id, '{"type":"rect"}', markupId));
  expect(await data(drawings.listMarkups(sheet.id))).toMatchObject([{ shape_json: '{"type":"rect"}', layer: 'default' }]);
  expect(await data(drawings.listMarkups(sheet.id, { layer: 'other' }))).toEqual([]);
  await data(drawings.deleteMarkup(markupId));
  await data(drawings.saveMarkup(sheet.id, '{}', markupId));
  expect(await data(drawings.listMarkups(sheet.id))).toEqual([]);

  insertRow('deficiency_items', { id: 12, description: 'Loose handrail' });
  const linked = await data(drawings.pinDeficiency(sheet.id, 1, 0, 12, 2));
  const described = await data(drawings.pinDeficiency(sheet.id, 0.2, 0.2, '12 cracked tiles'));
  expect(await drawings.pinDeficiency(sheet.id, 1.2, 0, 12)).toMatchObject({ success: false });
  expect(await data(drawings.listPins(sheet.id))).toMatchObject([
    { deficiency_id: '12', deficiency_desc: 'Loose handrail', page: 2 },
    { deficiency_desc: null, page: null },
  ]);
  await data(drawings.resolvePin(linked.pinId));
  await data(drawings.deletePin(described.pinId));
  expect(await data(drawings.listPins(sheet.id))).toEqual([]);
  expect(rows('select id from drawing_pins')).toEqual([{ id: linked.pinId }]);
});

it('deleting a set takes its marks and its file, and no other file is touched', async () => {
  const [{ setId, sheet }, kept] = [await upload(), await upload()];
  await data(drawings.saveMarkup(sheet.id, '{}'));
  await data(drawings.pinDeficiency(sheet.id, 0, 0, ''));
  await data(drawings.deleteSet(setId));
  expect(await data(drawings.listSets(7))).toMatchObject([{ id: kept.setId }]);
  expect(rows('select id from drawing_markups union select id from drawing_pins')).toEqual([]);
  expect(existsSync(join(service.userData, sheet.pdf_path))).toBe(false);
  expect(await data(drawings.getSheetPdf(sheet.id))).toBeNull();
  expect(await drawings.deleteSet('unknown')).toEqual({ success: false, error: 'Drawing set not found' });

  const contract = join(service.userData, 'projects', '1', 'contract.pdf');
  mkdirSync(dirname(contract), { recursive: true });
  writeFileSync(contract, 'of another project');
  run('update drawing_sets set original_path = ? where id = ?', join('projects', '1', 'contract.pdf'), kept.setId);
  expect(await data(drawings.deleteSet(kept.setId))).toMatchObject({ ok: true });
  expect(existsSync(contract)).toBe(true);

  const last = await upload();
  run("update drawing_sheets set pdf_path = '../elsewhere.pdf'");
  expect(await drawings.getSheetPdf(last.sheet.id)).toMatchObject({ error: expect.stringContaining('path_traversal') });
});
