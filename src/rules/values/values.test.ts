import { expect, test } from 'vitest';
import { num, safeJsonParse, strictNum } from './values.ts';

test.each([
  ['45.5%', 45.5, 0],
  ['12 ft', 12, 0],
  [' 7.25 ', 7.25, 7.25],
  ['', 0, 0],
  ['n/a', 0, 0],
  [null, 0, 0],
  [Number.POSITIVE_INFINITY, 0, 0],
])('%j is %d as a leading number and %d as a strict one', (value, leading, strict) => {
  expect(num(value)).toBe(leading);
  expect(strictNum(value)).toBe(strict);
});

test('parsing a JSON column falls back on empty or invalid text', () => {
  expect(safeJsonParse('[1,2]')).toEqual([1, 2]);
  const list = ['as it is'];
  expect(safeJsonParse(list)).toBe(list);
  for (const value of [null, undefined, '', '{broken', 'null']) expect(safeJsonParse(value)).toEqual([]);
});
