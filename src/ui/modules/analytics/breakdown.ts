import { sumByKey, sumOf, wholePercent } from '../../../rules/values/values.ts';

export interface Slice {
  name: string;
  value: number;
  /** Share of all slices, in whole percent. */
  pct: number;
  fill: string;
}

/** Amounts added up by name, in the order in which the names first occur. Without `amountOf` the items are counted. */
export function tally<Item>(items: readonly Item[], nameOf: (item: Item) => string, amountOf: (item: Item) => number = () => 1) {
  const sums = [...sumByKey(items, nameOf, amountOf)];
  const total = sumOf(sums, ([, value]) => value);
  return sums.map(([name, value]) => ({ name, value, pct: wholePercent(value, total) }));
}

export const largestFirst = (a: { value: number }, b: { value: number }): number => b.value - a.value;

export const toTenths = (value: number): number => Math.round(value * 10) / 10;
