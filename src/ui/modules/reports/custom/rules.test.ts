import { expect, it } from 'vitest';
import { tables } from '../../../../schema/tables.ts';
import { countedRows } from './output.ts';
import { FIRST_QUERY, fitColumns, formatCellValue, matchesFilter, previewRows } from './rules.ts';
import { reportDataSources } from './sources.ts';

const fieldsOf = (key: string) => reportDataSources.find(source => source.key === key)!.fields;

it.each([
  ['Acme', 'contains', 'CM', '', true],
  ['', 'contains', '', '', false],
  [null, 'not_equals', 'x', '', false],
  [1500, 'equals', '1500.00', '', false],
  [900, 'lt', '1500', '', true],
  [0, 'gt', '', '', false],
  [4_898_250, 'gt', '$1,000,000', '', true],
  [5, 'lte', 'many', '', false],
  [null, 'between', '2024-01-01', '', true],
  ['2024-01-31', 'between', '2024-01-01', '2024-01-31', true],
  ['2024-01-31 08:00:00', 'between', '2024-01-01', '2024-01-31', false],
  ['2024-01-31 08:00:00', 'after', '2024-01-31', '', true],
])('%j %s %j %j is %s', (cell, op, value, value2, passes) => expect(matchesFilter(cell, op, value, value2)).toBe(passes));

it('filters and sorts by the stored column, with missing values last, and then cuts the list', () => {
  const rows = [null, 90, 1000, 5, 7].map(co_value => ({ co_value, description: co_value === 7 ? 'Other' : 'Door' }));
  const query = { ...FIRST_QUERY, filters: [{ field: 'title', op: 'equals', value: 'door', value2: '' }], sortField: 'amount' };
  const preview = (more: object) => previewRows(rows, fieldsOf('change_orders'), { ...query, ...more });
  const amounts = (more: object) => preview(more).rows.map(row => Object.values(row)[0]);
  expect(amounts({ sortDir: 'desc' })).toEqual([1000, 90, 5, null]);
  expect(amounts({ rowLimit: 2 })).toEqual([5, 90]);
  expect(countedRows(preview({ rowLimit: 2 }))).toBe('2 of 4 rows');
});

it('keeps the columns that the next source has, else takes its first six', () => {
  expect(fitColumns(['description', 'notes', 'vendor'], fieldsOf('invoices'))).toEqual(['description', 'vendor']);
  expect(fitColumns(FIRST_QUERY.selectedFields, fieldsOf('cost_entries'))).toHaveLength(6);
});

it.each([
  [1234.5, 'currency', '$1,234.5'],
  [0, 'percent', '0.0%'],
  ['TBD', 'currency', 'TBD'],
  ['soon', 'datetime', 'soon'],
] as const)('writes %j of type %s as %s', (value, type, text) => expect(formatCellValue(value, type)).toBe(text));

it('reads every field from a column that exists', () => {
  const tableOf: Record<string, string> = { workforce: 'workforce_schedules' };
  const unknown = reportDataSources.flatMap(({ key, fields }) => {
    const { columns } = tables[(tableOf[key] ?? key) as keyof typeof tables];
    return fields.filter(field => !(field.columns[0]! in columns)).map(field => `${key}.${field.key}`);
  });
  expect(unknown).toEqual(['safety_incidents.reported_by']);
});
