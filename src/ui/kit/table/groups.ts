import type { ReactNode } from 'react';

export interface Group<Row> {
  key: string;
  rows: Row[];
  /** Its place among the groups, from 0. */
  index: number;
}

interface GroupOrder {
  /** Groups that come first, in this order, also when they have no rows. */
  seed?: readonly string[];
  order?: 'name';
  /** The key of rows that have none. */
  blank?: string;
}

/** A part of a group under a small heading of its own. */
interface Section<Row> {
  label?: ReactNode;
  rows: readonly Row[];
  /** A last line: the button that adds a row, or a text for an empty section. */
  add?: ReactNode;
}

/** Figures in the group's row come from the `group` of each column. */
export interface Groups<Row> extends GroupOrder {
  of: (row: Row) => unknown;
  /** What the group's header row shows in front of its first figure; by default the key. */
  label?: (group: Group<Row>) => ReactNode;
  /** A click on the group's row folds it; `folded` starts them all folded. */
  folding?: true | 'folded';
  /** What a click on the row of a group that does not fold does, if anything. */
  click?: (group: Group<Row>) => (() => void) | undefined;
  /** Marks the left edge of all its lines. */
  colour?: (group: Group<Row>) => string | undefined;
  /** For many groups: of those whose figures have the same `shape`, only one is drawn to measure the columns. */
  shape?: (group: Group<Row>) => string;
  sections?: (group: Group<Row>) => readonly Section<Row>[];
  /** The group's last line. */
  add?: (group: Group<Row>) => ReactNode;
  /** The sums that stand under the rows of a group. */
  total?: (rows: Row[], group: string) => Partial<Row>;
}

/** Groups rows by a trimmed, case-sensitive key. Groups are ordered by first appearance, or by name with blank last. */
export function groupRows<Row>(
  rows: readonly Row[],
  keyOf: (row: Row) => unknown,
  { seed = [], order, blank = '' }: GroupOrder = {},
): Group<Row>[] {
  const groups = new Map<string, Row[]>(seed.map(key => [key, []]));
  for (const row of rows) {
    const key = String(keyOf(row) ?? '').trim() || blank;
    const group = groups.get(key);
    if (group) group.push(row);
    else groups.set(key, [row]);
  }
  const list = [...groups];
  if (order === 'name') list.sort(([a], [b]) => Number(a === blank) - Number(b === blank) || a.localeCompare(b));
  return list.map(([key, grouped], index) => ({ key, rows: grouped, index }));
}

/** One line of a table's body. */
export type Line<Row> = { colour?: string } & (
  | { kind: 'row' | 'under'; row: Row }
  | { kind: 'group'; key: string; group: Group<Row>; folded?: boolean }
  | { kind: 'section' | 'add'; key: string; content: ReactNode }
  | { kind: 'subtotal'; key: string; sums: Partial<Row> }
);

const MAX_GROUPS_MEASURED = 100;

/** The groups whose figures decide how wide the columns are. */
export function measuredGroups<Row>(lines: readonly Line<Row>[], { shape }: Groups<Row>): Group<Row>[] {
  const all = lines.filter(line => line.kind === 'group').map(line => line.group);
  const distinct = shape ? [...new Map(all.map(group => [shape(group), group])).values()] : all;
  return distinct.slice(0, MAX_GROUPS_MEASURED);
}

/** Groups as the lines that show them. `toggled` holds the keys of those that the user has folded or unfolded. */
export function groupLines<Row>(
  rows: readonly Row[],
  groups: Groups<Row>,
  toggled: ReadonlySet<string>,
  linesOf: (row: Row) => Line<Row>[],
): Line<Row>[] {
  const note = (kind: 'section' | 'add', key: string, content: ReactNode): Line<Row>[] =>
    content ? [{ kind, key: `${kind} ${key}`, content }] : [];
  const body = (group: Group<Row>): Line<Row>[] => [
    ...(groups.sections?.(group) ?? ([{ rows: group.rows }] as Section<Row>[])).flatMap((section, index) => [
      ...note('section', `${index} ${group.key}`, section.label),
      ...section.rows.flatMap(linesOf),
      ...note('add', `${index} ${group.key}`, section.add),
    ]),
    ...note('add', `- ${group.key}`, groups.add?.(group)),
    ...(groups.total ? [{ kind: 'subtotal' as const, key: `subtotal ${group.key}`, sums: groups.total(group.rows, group.key) }] : []),
  ];
  return groupRows(rows, groups.of, groups).flatMap(group => {
    const folded = groups.folding && toggled.has(group.key) !== (groups.folding === 'folded');
    const lines: Line<Row>[] = [{ kind: 'group', key: `group ${group.key}`, group, folded }, ...(folded ? [] : body(group))];
    const colour = groups.colour?.(group);
    if (colour) for (const line of lines) line.colour = colour;
    return lines;
  });
}
