import { ChevronDown, Printer, RefreshCw } from 'lucide-react';
import { type ComponentType, type ReactNode, useMemo, useRef } from 'react';
import type { Id } from '../../../contract/operation.ts';
import { Banner, type Figure, Figures } from '../controls/cards.tsx';
import type { Topic } from '../controls/disclaimers.tsx';
import { type Project, useAppContext } from '../data/app-context.ts';
import type { ValueOf } from '../data/outcome.ts';
import { type Method, NOT_LOADED, readAgain, useReads } from '../data/read.ts';
import { ActionButton } from '../dialogs/act.tsx';
import type { Html } from '../print/html.ts';
import type { Column } from '../table/columns.ts';
import { Table } from '../table/table.tsx';
import { Skeleton } from './register-parts.tsx';
import { Heading } from './screen.tsx';

export interface Formula {
  label: string;
  formula: string;
  inputs: Record<string, ReactNode>;
  note?: string;
}

/** What a report shows: rows, and whatever else was worked out with them. */
export interface Worked {
  rows: readonly object[];
}
type Line<W extends Worked> = W['rows'][number];
type Lists<Sources extends Record<string, Method>> = { [K in keyof Sources]: ValueOf<Awaited<ReturnType<Sources[K]>>> };

/** Its value is worked out of the line: `value: line => line.actual`. */
export type ReportColumn<Row> = Omit<Column<Row>, 'key'>;

export interface ReportLook<W extends Worked> {
  title: string;
  line?: string;
  notLoaded: string;
  /** Of the whole company, not of the active project. */
  company?: true;
  cards?: (worked: W) => Figure[];
  columns: readonly ReportColumn<Line<W>>[];
  total?: (worked: W) => Partial<Line<W>>;
  empty?: string;
  /** How the figures are worked out. */
  notes?: (worked: W) => Formula[];
  above?: (worked: W) => ReactNode;
  below?: (worked: W) => ReactNode;
  /** Further blocks of the printed report. */
  paper?: (worked: W) => (Html | false)[];
  topic?: Topic;
}

/** A report is read, worked out and shown as cards and a table, and the same stands on paper. */
export function report<Sources extends Record<string, Method>, W extends Worked>(
  sources: Sources,
  work: (lists: Lists<Sources>, project: Project | undefined) => W,
  options: ReportLook<W>,
): ComponentType & { title: string } {
  const given = { sources, work, options } as unknown as Given;
  return Object.assign(() => <Report {...given} />, { title: options.title });
}

interface Given {
  sources: Record<string, Method>;
  work: (lists: Record<string, unknown>, project: Project | undefined) => Worked;
  options: ReportLook<Worked>;
}

function Report({ sources, work, options }: Given) {
  const { project, settings } = useAppContext();
  const of: [Id?] = options.company ? [] : [project?.id];
  const read = useReads(sources, ...of);
  const { title, cards, columns, total, notes, above, below, paper, topic = 'financial' } = options;

  // The figures of the last good reading stay while a new one fails.
  const last = useRef<{ of?: Id; worked: Worked }>(undefined);
  const worked = useMemo(() => {
    const { loading: _loading, error: _error, ...lists } = read;
    if (Object.values(lists).every(list => list !== undefined)) last.current = { of: of[0], worked: work(lists, project) };
    return last.current?.of === of[0] ? last.current?.worked : undefined;
  }, [read, project, work, of[0]]);

  const print = async () => {
    const { block, deliver, page } = await import('../print/index.ts');
    const blocks = worked && [
      cards && block.figures(cards(worked)),
      block.table(columns, worked.rows, { total: total?.(worked), empty: options.empty }),
      ...(paper?.(worked) ?? []),
    ];
    if (blocks)
      await deliver(
        page(
          { title, project: options.company ? undefined : project, settings, topic, landscape: columns.length > 7 },
          blocks.map(one => one ?? false),
        ),
        'preview',
      );
  };

  return (
    <section className="register">
      <Heading title={title} line={options.line}>
        <ActionButton label="Refresh" icon={<RefreshCw />} run={readAgain} />
        <ActionButton label="Print" icon={<Printer />} disabled={!worked} run={print} />
      </Heading>
      {read.error !== undefined && (
        <Banner tone="red" role="alert">
          {read.error === NOT_LOADED ? options.notLoaded : read.error}
        </Banner>
      )}
      {read.loading && <Skeleton />}
      {worked && (
        <>
          {above?.(worked)}
          {cards && <Figures of={cards(worked)} />}
          {notes && <FormulaPanel of={notes(worked)} />}
          <div className="card list">
            <Table columns={columns} data={worked.rows} total={total?.(worked)} emptyMessage={options.empty} />
          </div>
          {below?.(worked)}
        </>
      )}
    </section>
  );
}

/** How the figures of a report are worked out, with what went into them. */
export const FormulaPanel = ({ of, children }: { of: readonly Formula[]; children?: ReactNode }) => (
  <details className="card explained">
    <summary>
      <strong>How these numbers are calculated</strong>
      <span className="quiet when-closed">Click to show formulas + inputs</span>
      <span className="quiet when-open">Click to hide formulas + inputs</span>
      <ChevronDown aria-hidden="true" />
    </summary>
    <div className="columns">
      {of.map(({ label, formula, inputs, note }) => (
        <section key={label} className="formula">
          <h3>{label}</h3>
          <code>{formula}</code>
          <dl>
            {Object.entries(inputs).map(([name, value]) => (
              <div key={name}>
                <dt>{name}</dt>
                <dd>{value}</dd>
              </div>
            ))}
          </dl>
          {note && <p className="quiet">{note}</p>}
        </section>
      ))}
    </div>
    {children}
  </details>
);
