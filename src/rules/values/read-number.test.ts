import { expect, it } from 'vitest';
import { cellNumber, readNumber } from './read-number.ts';

it.each([
  ['$1,234,567.89', 1234567.89],
  [' 7.50 ', 7.5],
  // A French decimal comma must not multiply the amount by 100.
  ['1 234,50', 1234.5],
  ['9 6', undefined],
  ['12,345', 12345],
  ['0,125', 0.125],
  ['1234,567', undefined],
  ['1.234,56', undefined],
  ['12,34,567', undefined],
  ['-.5', -0.5],
  ['−3', -3],
  ['', null],
  ['12 ft', undefined],
  ['1.2.3', undefined],
])('reads %j as %j', (typed, number) => expect(readNumber(typed)).toBe(number));

it('truncates values for integer fields', () => expect(readNumber('12.7', true)).toBe(12));

it.each([
  ['1,200', 1200],
  ['$12.50/sf', 12.5],
  ['9 1/2', 9.5],
  ['3/4', 0.75],
  ['9 1/2 lf', 9.5],
  ['1,240 lf', 1240],
  ['12,5 m', 12.5],
  ['2 400 sf', 2400],
  ['-1 234,56 $ CAD', -1234.56],
  ['12 20 ft', 12],
  ['1.250,50 $', 1250.5],
  ['($1,040.00)', -1040],
  ['(1 040,50 $)', -1040.5],
  ['1.2E+03', 1200],
  ['9 6', 9],
  ['25 ea', 25],
  ['1 1/2"', 1],
  ['by others', 0],
])('reads the cell %s of a file as %d', (cell, number) => expect(cellNumber(cell)).toBe(number));
