import { beginsWithDate } from '../../../../rules/values/dates.ts';
import { roundCents } from '../../../../rules/values/money.ts';
import type { Cell } from '../../../kit/data/cell.ts';
import { csvText, RECORDS_CSV } from '../../../kit/import-export/csv.ts';

export const twoDecimals = (amount: unknown): string => roundCents(amount).toFixed(2);

type DateForm = (year: string, month: string, day: string) => string;

/** A stored date in the target program's format, built from the text so that time zones cannot shift it. Empty if invalid. */
export const dateAs =
  (form: DateForm) =>
  (date: string | null | undefined): string =>
    date && beginsWithDate(date) ? form(date.slice(0, 4), date.slice(5, 7), date.slice(8, 10)) : '';

/** A column's content: a fixed text, or a function of the record and its number, counted from 1. */
type Content<Item> = string | ((item: Item, number: number) => Cell);

/** A CSV format, given as its columns in order. Texts are written as they are, since a program reads them and not a spreadsheet. */
export const csvFormat =
  <Item>(columns: Record<string, Content<Item>>) =>
  (items: readonly Item[]): string =>
    csvText(
      Object.entries(columns).map(([label, content]) => ({
        label,
        value: (index: number) => (typeof content === 'string' ? content : content(items[index], index + 1)),
      })),
      [...items.keys()],
      { ...RECORDS_CSV, verbatim: true },
    );

/** IIF has no quoting: the caller's `clean` removes delimiters from each field. */
export const iifText = (lines: readonly (readonly Cell[])[], clean: (text: string) => string): string =>
  lines.map(fields => `${fields.map(field => clean(String(field ?? ''))).join('\t')}\r\n`).join('');
