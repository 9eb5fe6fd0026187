import { isDeepStrictEqual } from 'node:util';
import { expect, test } from 'vitest';
import { contract, operationsOf } from '../contract/index.ts';
import { apiOver } from './api.ts';

test('each method returns its answer in the declared form', async () => {
  let answer: unknown;
  const api = apiOver(async () => answer) as unknown as Record<string, Record<string, () => Promise<unknown>>>;
  const cases: [group: string, method: string, carried: unknown, given: unknown][] = [
    ['auth', 'readTokens', { success: true, data: null }, null],
    ['auth', 'clearTokens', { success: true }, { success: true }],
    ['localAuth', 'login', { success: false, error: '' }, { ok: false, error: 'IPC_ERROR' }],
    ['projectLock', 'status', 'free', 'free'],
    ['tile', 'getPageMeta', { success: true, data: 7 }, 7],
    ['tile', 'listPages', { success: true, data: {} }, []],
    ['drawings', 'getSheetPdf', { success: true, data: { $bytes: 'AAEC' } }, { success: true, data: new Uint8Array([0, 1, 2]) }],
    [
      'wiring',
      'listGoodsReceipts',
      { success: true, data: { $table: { fields: ['id'], values: [[4]] } } },
      { success: true, data: [{ id: 4 }] },
    ],
  ];
  for (const [group, method, carried, args] of cases) {
    answer = carried;
    expect([method, await api[group]![method]!()]).toEqual([method, args]);
  }
});

test('a failure reaches the callers of each method in the form that its operation declares', async () => {
  const failed = { success: false, error: 'Disk full' };
  const api = apiOver(async () => failed) as unknown as Record<string, unknown>;
  const forms: Record<string, unknown[]> = {
    envelope: [failed],
    bare: [failed],
    unwrapped: [{ ok: false, error: 'Disk full' }],
    quiet: [null, []],
  };
  for (const [path, { form }] of operationsOf(contract)) {
    const method = path.split('.').reduce<unknown>((part, name) => (part as Record<string, unknown>)[name], api) as () => Promise<unknown>;
    expect([path, form, await method()]).toEqual([
      path,
      form,
      expect.toSatisfy(actual => forms[form]!.some(expected => isDeepStrictEqual(expected, actual))),
    ]);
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

test('all projects are read, and each is listed once though a save between two pages has moved them', async () => {
  const stored = Array.from({ length: 521 }, (_, id) => ({ id }));
  const api = apiOver(async (_method, [page]) => {
    const { limit, offset } = page as { limit: number; offset: number };
    const data = stored.slice(offset, offset + limit);
    if (offset === 0) stored.unshift(stored.pop()!);
    return { success: true, data };
  });
  expect(await api.getProjects()).toEqual({ success: true, data: stored.slice(1) });
});

test('the cost entries of a large project are read to the last page, or not at all', async () => {
  const stored = Array.from({ length: 10_000 }, (_, id) => ({ id }));
  const refusal = { success: false, error: 'disk I/O error' };
  const api = apiOver(async (method, [project, page]) => {
    if (method !== 'getCostEntries') return refusal;
    const { limit, offset } = page as { limit: number; offset: number };
    return project === 2 && offset > 0 ? refusal : { success: true, data: stored.slice(offset, offset + limit) };
  });
  expect(await api.getCostEntries(1)).toEqual({ success: true, data: stored });
  expect(await api.getCostEntries(2)).toEqual(refusal);
});
