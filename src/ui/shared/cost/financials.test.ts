import { createElement } from 'react';
import { renderToStaticMarkup } from 'react-dom/server';
import { expect, test, vi } from 'vitest';
import { useProjectFinancials } from './financials.ts';

const { reads } = vi.hoisted(() => ({ reads: vi.fn() }));
vi.mock('../../api.ts', () => ({ api: {} }));
vi.mock('../../kit/data/read.ts', () => ({ useReads: reads }));
vi.mock('../../shell/session/projects.tsx', () => ({ useProjects: () => ({ activeProject: { id: 1, contract_value: 100 } }) }));

type Financials = ReturnType<typeof useProjectFinancials>;

function Screen({ take }: { take: (financials: Financials) => void }) {
  take(useProjectFinancials());
  return null;
}

test('a failed read is an error, not a project without costs', () => {
  const take = vi.fn<(financials: Financials) => void>();
  reads.mockReturnValue({ costEntries: [{ status: 'approved', amount: 40 }], loading: false });
  renderToStaticMarkup(createElement(Screen, { take }));
  expect(take.mock.lastCall![0]).toMatchObject({ ac: 40, bac: 100, error: undefined });

  reads.mockReturnValue({ loading: false, error: 'disk I/O error' });
  renderToStaticMarkup(createElement(Screen, { take }));
  expect(take.mock.lastCall![0].error).toBe("Could not load the project's figures");
});
