import { expect, test } from 'vitest';
import { packRows, unpackRows } from './packed-rows.ts';

test('rows with the same fields are packed and unpacked; other lists are not packed', () => {
  const costs = [
    { id: 1, amount: 12.5, notes: null },
    { id: 2, amount: 0, notes: '' },
  ];
  const table = packRows(costs);
  expect(table).toEqual({
    fields: ['id', 'amount', 'notes'],
    values: [
      [1, 12.5, null],
      [2, 0, ''],
    ],
  });
  expect(unpackRows(table!)).toEqual(costs);
  const others: unknown[][] = [
    [{ id: 1 }, { id: 2, notes: 'more' }],
    [
      { id: 1, notes: '' },
      { notes: '', id: 2 },
    ],
    [{ id: 1, notes: undefined }],
    [{ id: 1 }, null],
    ['a', 'b'],
    [[1], [2]],
    [new Date(0)],
  ];
  for (const list of others) expect([list, packRows(list)]).toEqual([list, undefined]);
});
