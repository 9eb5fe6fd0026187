import { expect, it } from 'vitest';
import { mergedLines } from './merged-lines.ts';

/** "1 Which? / 2 Why?": the questions of an RFI by their numbers. */
const list = (text: string) => JSON.stringify(text.split(' / ').map(line => ({ number: line.slice(0, 1), question: line.slice(2) })));

it.each([
  ['corrected here, answered there', '1 A / 2 B', '1 A? / 2 B', '1 A / 2 B: yes', '1 A? / 2 B: yes'],
  ['corrected here and there', '1 A / 2 B', '1 A? / 2 B', '1 A: yes / 2 B', '1 A? / 2 B'],
  ['added here and there', '1 A', '1 A / 2 B', '1 A: yes / 2 C', '1 A: yes / 2 B / 2 C'],
  ['deleted there', '1 A / 2 B / 3 C', '1 A / 2 B? / 3 C', '1 A', '1 A / 2 B?'],
  ['deleted here', '1 A / 2 B', '2 B', '1 A / 2 B: yes', '2 B: yes'],
  ['deleted here, answered there', '1 A / 2 B', '1 A', '1 A / 2 B: yes', '1 A / 2 B: yes'],
  ['deleted here, and the next one got its number', '1 A / 2 B', '1 B', '1 A / 2 B: yes', '1 B / 2 B: yes'],
  ['with a number that stands twice', '1 A / 2 B', '2 B / 2 C', '1 A / 2 B: yes', '2 B: yes / 2 C'],
])('merges lines that were %s', (_name, before, ours, theirs, merged) => {
  expect(mergedLines(list(before), list(ours), list(theirs))).toBe(list(merged));
});

it('keeps a list as it was typed if nothing tells its lines apart', () => {
  expect(mergedLines('[{"qty":1},{"qty":2}]', '[{"qty":2}]', '[{"qty":1},{"qty":3}]')).toBe('[{"qty":2}]');
  expect(mergedLines('[1] north', '[1] south', '[1] east')).toBe('[1] south');
});
