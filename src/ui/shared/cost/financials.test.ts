import { createElement } from 'react';
import { renderToStaticMarkup } from 'react-dom/server';
import { expect, test, vi } from 'vitest';
import { allCostEntries, useProjectFinancials } from './financials.ts';

const { getCostEntries, reads } = vi.hoisted(() => ({ getCostEntries: vi.fn(), reads: vi.fn() }));
vi.mock('../../api.ts', () => ({ api: { getCostEntries } }));
vi.mock('../../kit/data/read.ts', () => ({ useReads: reads }));
vi.mock('../../shell/session/projects.tsx', () => ({ useProjects: () => ({ activeProject: { id: 1, contract_value: 100 } }) }));

test('the cost entries of a large project are read to the last page, or not at all', async () => {
  const stored = Array.from({ length: 10_000 }, (_, id) => ({ id }));
  getCostEntries.mockImplementation(async (_project, { limit, offset }) => ({ success: true, data: stored.slice(offset, offset + limit) }));
  expect(await allCostEntries(1)).toEqual({ success: true, data: stored });

  const refusal = { success: false, error: 'disk I/O error' };
  getCostEntries.mockResolvedValueOnce({ success: true, data: stored.slice(0, 5000) }).mockResolvedValueOnce(refusal);
  expect(await allCostEntries(1)).toEqual(refusal);
});

type Financials = ReturnType<typeof useProjectFinancials>;

function Screen({ take }: { take: (financials: Financials) => void }) {
  take(useProjectFinancials());
  return null;
}

test('a failed read is told and never passes for a project without costs', () => {
  const take = vi.fn<(financials: Financials) => void>();
  reads.mockReturnValue({ costEntries: [{ status: 'approved', amount: 40 }], loading: false });
  renderToStaticMarkup(createElement(Screen, { take }));
  expect(take.mock.lastCall![0]).toMatchObject({ ac: 40, bac: 100, error: undefined });

  reads.mockReturnValue({ loading: false, error: 'disk I/O error' });
  renderToStaticMarkup(createElement(Screen, { take }));
  expect(take.mock.lastCall![0].error).toBe("Could not load the project's figures");
});
