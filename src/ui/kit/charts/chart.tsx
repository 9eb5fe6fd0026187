import { type CSSProperties, type ReactNode, useEffect, useState } from 'react';
import { Card } from '../controls/cards.tsx';
import type { Key } from '../data/cell.ts';
import type { Tone } from '../data/choices.ts';

export interface Series<Row> {
  key: Key<Row>;
  label: string;
  tone?: Tone;
  /** In place of a tone. A function colours each bar or slice by itself. */
  colour?: string | ((row: Row) => string);
  /** The text inside a slice. */
  sliceLabel?: (row: Row) => string;
  /** Drawn as a line over the bars. */
  line?: true;
  dashed?: true;
  /** A curve: it bridges rows without a value and ends at the last that has one. */
  smooth?: true;
  /** By default a line of few rows has dots. */
  dots?: boolean;
}

export interface ChartProps<Row> {
  kind: 'bar' | 'stacked' | 'horizontal' | 'line' | 'area' | 'pie' | 'ring' | 'radar';
  rows: readonly Row[];
  /** Pie and ring charts use only the first series, with one slice per row. */
  series: readonly Series<Row>[];
  /** The column that labels the rows (default 'name'), and the format of the values. */
  axis?: {
    by?: Key<Row>;
    as?: (value: number) => string;
    /** Shortens a name on the axis; the tooltip keeps the whole. */
    short?: (name: string) => string;
    /** Degrees by which the names are slanted, so that all are shown. */
    slant?: number;
    max?: number;
    /** Whole numbers only. */
    whole?: true;
  };
  /** A line across the bars at this value. With it, rows that are all 0 are drawn too. */
  reference?: { value: number; dashed?: true };
  /** How the tooltip writes its heading and its amounts, where the axis is shorter; or all its lines, the first being the heading. */
  tooltip?: { heading?: (name: string) => string; as?: (value: number) => string; lines?: (row: Row) => string[] };
  /** A labelled dot on the first series, at the row of this name. */
  marker?: { name: string; value: number; label: string };
  title?: string;
  /** Without a card, for a chart that stands in one; the title is then only its name. */
  bare?: true;
  /** Shown instead of the chart when there is no data. */
  empty?: string;
  note?: ReactNode;
  height?: number;
}

type Drawing = <Row>(props: ChartProps<Row>) => ReactNode;

let loadedDrawing: Drawing | undefined;

async function loadDrawing(): Promise<Drawing> {
  loadedDrawing = (await import('./chart-drawing.tsx')).default;
  return loadedDrawing;
}

/** For a screen full of charts: loads the chart library while the data are read. Should it fail, the first chart tries again. */
export function preloadCharts(): void {
  loadDrawing().catch(() => {});
}

/** Not `React.lazy`: Suspense holds loaded content back for about 300 ms. */
function LazyDrawing<Row>(props: ChartProps<Row>) {
  const [state, setState] = useState<{ Drawn?: Drawing; error?: unknown }>({ Drawn: loadedDrawing });
  const isMissing = !state.Drawn;
  useEffect(() => {
    if (!isMissing) return;
    loadDrawing().then(
      Drawn => setState({ Drawn }),
      error => setState({ error }),
    );
  }, [isMissing]);
  if (state.error) throw state.error;
  return state.Drawn ? <state.Drawn {...props} /> : null;
}

/** A chart in a card. On paper it is a picture: `svgToDataURL`. */
export function Chart<Row extends object>(props: ChartProps<Row>) {
  const { rows, series, title, empty = 'No data yet', note, height = 240 } = props;
  const isEmpty = !rows.some(row => props.reference || series.some(({ key }) => Number(row[key])));
  const content = (
    <>
      <div className="chart" style={{ height } satisfies CSSProperties}>
        {isEmpty ? <p className="quiet">{empty}</p> : <LazyDrawing {...props} />}
      </div>
      {note && <p className="quiet small">{note}</p>}
    </>
  );
  return props.bare ? content : <Card title={title}>{content}</Card>;
}
