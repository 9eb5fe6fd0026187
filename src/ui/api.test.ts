import { expect, test } from 'vitest';
import { apiOver } from './api.ts';

test('each method hands over its answer in the form that its callers know', async () => {
  let answer: unknown;
  const api = apiOver(async () => answer) as unknown as Record<string, Record<string, () => Promise<unknown>>>;
  const failed = { success: false, error: 'Disk full' };
  const cases: [group: string, method: string, carried: unknown, given: unknown][] = [
    ['auth', 'readTokens', { success: true, data: null }, null],
    ['auth', 'clearTokens', { success: true }, { success: true }],
    ['storage', 'getMode', failed, { ok: false, error: 'Disk full' }],
    ['localAuth', 'login', { success: false, error: '' }, { ok: false, error: 'IPC_ERROR' }],
    ['projectLock', 'status', 'free', 'free'],
    ['tile', 'getActiveProject', failed, null],
    ['tile', 'insertObject', { success: true, data: 7 }, 7],
    ['tile', 'listPages', { success: true, data: {} }, []],
    ['tile', 'openProject', failed, failed],
    ['drawings', 'getSheetPdf', { success: true, data: { $bytes: 'AAEC' } }, { success: true, data: new Uint8Array([0, 1, 2]) }],
    [
      'wiring',
      'listGoodsReceipts',
      { success: true, data: { $table: { fields: ['id'], values: [[4]] } } },
      { success: true, data: [{ id: 4 }] },
    ],
  ];
  for (const [group, method, carried, given] of cases) {
    answer = carried;
    expect([method, await api[group]![method]!()]).toEqual([method, given]);
  }
});

test('all vendors are read, page after page', async () => {
  const stored = Array.from({ length: 2001 }, (_, id) => ({ id }));
  const api = apiOver(async (_method, [page]) => {
    const { limit, offset } = page as { limit: number; offset: number };
    return { success: true, data: stored.slice(offset, offset + limit) };
  });
  expect(await api.getVendors()).toEqual({ success: true, data: stored });
});
