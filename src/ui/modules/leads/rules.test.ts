import { expect, it } from 'vitest';
import { leadsCsv, pipelineFigures } from './rules.ts';

const figures = (leads: Parameters<typeof pipelineFigures>[0]) => pipelineFigures(leads, new Date(2026, 5, 1)).map(({ value }) => value);

it('counts undecided leads as pipeline, and a won lead in the year it closed', () => {
  expect(figures([])).toEqual(['—', '—', '—', '0%']);
  expect(
    figures([
      { stage: 'on_hold', estimated_value: 150_000, probability: 35 },
      { stage: 'imported', estimated_value: 1_000.01, probability: 50 },
      { stage: 'won', estimated_value: 10, expected_close_date: '2026-01-01' },
      { stage: 'won', estimated_value: 200, expected_close_date: '2025-12-31', updated_at: '2026-02-01T10:00:00Z' },
      { stage: 'won', estimated_value: 3_000, updated_at: '2026-02-01T10:00:00Z', created_at: '2025-02-01 10:00:00' },
      { stage: 'lost', estimated_value: 40_000 },
    ]),
  ).toEqual(['$151,000.01', '$53,000.01', '$3,010', '75%']);
});

it('exports every cell in quotes, a zero as an empty one', () => {
  const [head, row] = leadsCsv([{ company_name: 'Acme', stage: 'on_hold', estimated_value: 0, notes: 'a "b"\nc' }]).split('\r\n');
  expect(head).toMatch(/^\ufeff"Company","Contact",/);
  expect(row).toBe('"Acme","","","","","on_hold","","","","","","","","a ""b""\nc"');
});
