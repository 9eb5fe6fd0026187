import { expect, test } from 'vitest';
import { randomToken } from './text.ts';

test('random texts keep their length and alphabet', () => {
  expect([5, 0, 24, 500].map(length => randomToken(length).length)).toEqual([8, 24, 24, 128]);
  expect(randomToken()).toMatch(/^[0-9a-f]{24}$/);
  expect(randomToken(40)).toMatch(/^[A-Za-z0-9]{40}$/);
});
