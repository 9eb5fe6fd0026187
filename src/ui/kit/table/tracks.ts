import { type RefObject, useLayoutEffect, useMemo, useState } from 'react';
import type { Cell } from '../data/cell.ts';
import { type Column, cellOf } from './columns.ts';

/** The widths of a table's columns, as tracks of its CSS grid. */

/** A column whose longest text has more characters is prose: it may be cut, but not below a readable width. */
const PROSE = 22;
const READABLE = 'var(--readable)';
/** The first column of prose says which record this is. */
const READABLE_FIRST = 'var(--readable-first)';

/** The longest formatted text of each column. Long lists are sampled at a thousand evenly spaced rows. */
function longestTexts<Row, F>(columns: readonly Column<Row, F>[], data: readonly Row[], context: F): string[] {
  const step = Math.ceil(data.length / 1000);
  return columns.map(column => {
    let longest: Cell = '';
    let length = 0;
    for (let index = 0; index < data.length; index += step) {
      const value = cellOf(column, data[index]!, context);
      const own = String(value ?? '').length;
      if (own > length) [longest, length] = [value, own];
    }
    return length > 0 && column.as ? column.as(longest) : String(longest ?? '');
  });
}

/** Cells do not wrap, so `min-content` is their whole text; only the heads give way. What does not fit makes the table scroll. */
function flexibleTracks<Row, F>(columns: readonly Column<Row, F>[], longest: readonly string[]): string {
  const prose = columns.map(({ align, fit, least }, index) => !align && !fit && (least || longest[index]!.length > PROSE));
  const first = prose.findIndex(Boolean);
  const tracks = columns.map(({ align, fit, label, least, width }, index) => {
    if (prose[index]) return width ? `${width}px` : `minmax(${least ?? (index === first ? READABLE_FIRST : READABLE)}, auto)`;
    // Text and figures share the room that is left over, so that amounts do not crowd together beside a wide gap.
    const spreads = !fit && !width && (!align || (align === 'right' && label && index > 0));
    return `minmax(min-content, ${spreads ? 'auto' : 'max-content'})`;
  });
  return tracks.join(' ');
}

/**
 * Measures a long table's column widths once, from each column's longest text, and then fixes them. They do not jump during
 * scrolling or searching, and each row can be laid out independently.
 */
export function useTracks<Row, F>(
  scroller: RefObject<HTMLElement | null>,
  isLong: boolean,
  columns: readonly Column<Row, F>[],
  data: readonly Row[],
  context: F,
  /** Whatever else takes room in the columns: they are measured again when it changes. */
  figures?: unknown,
) {
  const [measured, setMeasured] = useState<{ tracks: string; columns: unknown; figures: unknown; rowCount: number }>();
  const holds = measured?.columns === columns && measured.figures === figures && data.length <= measured.rowCount;
  const settled = holds ? measured.tracks : undefined;
  const measuring = isLong && settled === undefined;
  const longest = useMemo(() => (settled ? [] : longestTexts(columns, data, context)), [settled, columns, data, context]);
  useLayoutEffect(() => {
    const table = measuring && scroller.current?.querySelector('table');
    // The first rows come a moment after the table itself.
    if (table && table.offsetWidth > 0 && table.querySelector('tr[data-line]'))
      setMeasured({ tracks: getComputedStyle(table).gridTemplateColumns, columns, figures, rowCount: data.length });
  });
  useLayoutEffect(() => {
    if (!settled || !scroller.current) return;
    const width = scroller.current.clientWidth;
    const observer = new ResizeObserver(([entry]) => {
      const now = Math.round(entry!.contentRect.width);
      if (now !== 0 && now !== width) setMeasured(undefined);
    });
    observer.observe(scroller.current);
    return () => observer.disconnect();
  }, [settled, scroller]);
  return { tracks: settled ?? flexibleTracks(columns, longest), isSettled: settled !== undefined, sizers: measuring ? longest : undefined };
}
