import type { Api } from '../../src/contract/index.ts';
import type { Id } from '../../src/contract/operation.ts';

type ProjectName =
  'school' | 'clinic' | 'condos' | 'depot' | 'arena' | 'library' | 'plant' | 'townhomes' | 'lobby' | 'warehouse' | 'pharmacy';

/** What the default export of each `sample/<area>.ts` receives to add its records to the sample company. */
export interface Sample {
  api: Api;
  /** The date so many days from today. */
  day(days: number): string;
  /** `school` is the main project: the one that `npm run look` shows. */
  projects: Record<ProjectName, Id>;
}

/** Reads a table written as text, with two or more blanks between its columns; numbers become numbers. */
export function textTable<Line>(text: string): Line[] {
  const [names = [], ...lines] = text
    .trim()
    .split('\n')
    .map(line => line.trim().split(/ {2,}/));
  const cellValue = (cell: string | undefined) => (Number.isNaN(Number(cell)) ? cell : Number(cell));
  return lines.map(cells => Object.fromEntries(names.map((name, index) => [name, cellValue(cells[index])])) as Line);
}
