import { Pencil, Plus, Trash2 } from 'lucide-react';
import { useContext, useDeferredValue, useMemo, useRef, useState } from 'react';
import type { Id } from '../../contract/operation.ts';
import { ActionButton } from './act.tsx';
import { Banner, Figures } from './cards.tsx';
import { Filters, type FilterState, keptRows, startState, useHaystack } from './filters.tsx';
import { Fields, useForm } from './form.tsx';
import { FormDialog } from './form-hosts.tsx';
import type { Look, RecordList } from './look.ts';
import { actionColumn, recordColumns, tickColumn } from './record-columns.tsx';
import { type Facts, type RowOf, type Saves, type Source, TEXTS, type Texts, useRecords } from './records.ts';
import { ActionButtons, Beside, CsvButton, PrintButton, Skeleton, Switch } from './register-parts.tsx';
import { Heading, Place, type Register } from './screen.tsx';
import { useSurroundings } from './surroundings.ts';
import { Table } from './table.tsx';

interface Opened<Row> {
  number: number;
  start: Partial<Row>;
  changes?: Partial<Row>;
}

const NO_FIELDS: never[] = [];

/** A module's whole screen, a tab, one list under another, or a child list inside a row. */
export function register<S extends Source>(source: S & Saves<RowOf<S>>, look: Look<RowOf<S>, Facts<S>>): Register {
  type Row = RowOf<S>;
  type F = Facts<S>;
  const texts: Texts<Row> = { ...(TEXTS as Texts<Row>), noMatch: look.texts?.empty ?? TEXTS.empty, ...look.texts };
  const fields = look.fields ?? NO_FIELDS;
  const Host = look.host ?? FormDialog;

  function List({ parent }: { parent?: Id }) {
    const place = useContext(Place);
    const { mayWrite } = useSurroundings();
    const records = useRecords<S>(source, parent, { by: look.parent, all: look.all, texts });
    const [view, setView] = useState<FilterState>(() => startState(look.filters));
    const [opened, setOpened] = useState<Opened<Row>>();
    const [ticked, setTicked] = useState<ReadonlySet<Id>>(new Set());
    const [selected, setSelected] = useState<Id>();
    const [shownView, setShownView] = useState(Object.keys(look.views ?? {})[0]);

    const { rows } = records.facts;
    const ordered = useMemo(() => (look.order ? [...rows].sort(look.order) : rows), [rows]);
    const haystack = useHaystack<Row>(ordered, look.search);
    const settled = useDeferredValue(view);
    const shown = useMemo(() => keptRows<Row, F>(ordered, settled, look, haystack) as Row[], [ordered, settled, haystack]);
    const facts = useMemo(() => ({ ...records.facts, rows: ordered, shown }), [records.facts, ordered, shown]);

    // One object for the life of the list, so that rows are not drawn again for it.
    const latest = useRef({ facts, records });
    latest.current = { facts, records };
    const list = useMemo<RecordList<Row, F>>(() => {
      const open = (start: Partial<Row>, changes?: Partial<Row>) =>
        setOpened(before => ({ number: (before?.number ?? 0) + 1, start, changes }));
      return {
        get facts() {
          return latest.current.facts;
        },
        add(start) {
          const blank = typeof look.blank === 'function' ? look.blank(latest.current.facts) : look.blank;
          open({ ...blank, ...start } as Partial<Row>);
        },
        edit: open,
        save: changes => latest.current.records.save(changes),
        remove: row => latest.current.records.remove(row),
      };
    }, []);

    const adds = mayWrite && source.save && texts.add !== '' && fields.length > 0;
    const edits = mayWrite && source.save && texts.edit !== '' && fields.length > 0;
    const removes = mayWrite && source.remove;
    const columns = useMemo(() => {
      const all = recordColumns<Row, F>(look.columns, fields, list, mayWrite && Boolean(source.save));
      if (look.bulk && mayWrite) all.unshift(tickColumn(ticked, setTicked, shown));
      if (edits || removes || look.actions) all.push(actionColumn(look.actions ?? [], list, Boolean(edits), Boolean(removes)));
      return all;
    }, [list, mayWrite, edits, removes, look.bulk && ticked, look.bulk && shown]);

    const selectedRow = selected === undefined ? undefined : ordered.find(row => row.id === selected);
    const tickedRows = look.bulk ? shown.filter(row => ticked.has(row.id)) : [];
    const addButton = adds && <ActionButton tone="main" icon={<Plus />} label={texts.add} run={() => list.add()} />;
    const Slot = look.views?.[shownView!] ?? 'table';
    const filtered = shown.length < ordered.length;

    const table = (
      <Table<Row, F>
        label={look.title}
        columns={columns}
        data={shown}
        facts={facts}
        rowTone={look.tint}
        selectedId={selected}
        emptyMessage={filtered ? texts.noMatch : texts.empty}
        emptyAction={filtered ? undefined : addButton}
        under={look.under && (row => <Place.Provider value="inner">{look.under!(row, list)}</Place.Provider>)}
        onRowClick={
          look.click || look.beside
            ? row => {
                if (look.beside) setSelected(row.id);
                look.click?.(row, list);
              }
            : undefined
        }
        {...look.table}
      />
    );

    return (
      <section className={place === 'inner' ? 'register inner' : 'register'} data-print-area={place === 'screen' || undefined}>
        <Heading title={look.title} line={typeof look.line === 'function' ? look.line(facts) : look.line}>
          <ActionButtons of={look.buttons} on={shown} list={list} />
          {look.csv && <CsvButton paper={look.csv} look={look} list={list} />}
          {look.print && <PrintButton paper={look.print} look={look} list={list} />}
          {addButton}
        </Heading>
        <Place.Provider value="inner">{look.above?.(list)}</Place.Provider>
        {look.figures && <Figures of={look.figures(facts)} />}
        {opened && <RecordForm key={opened.number} opened={opened} close={() => setOpened(undefined)} list={list} facts={facts} />}
        {(look.search || look.filters || look.toggles) && (
          <Filters<Row, F>
            {...look}
            state={view}
            onChange={setView}
            rows={ordered}
            shown={shown.length}
            facts={facts}
            placeholder={texts.search}
          />
        )}
        {look.views && Object.keys(look.views).length > 1 && (
          <Switch names={Object.keys(look.views)} value={shownView!} onChange={setShownView} />
        )}
        {tickedRows.length > 0 && (
          <div className="bulk">
            <ActionButtons of={look.bulk} on={tickedRows} list={list} />
          </div>
        )}
        {records.error && (
          <Banner tone="red" role="alert">
            {records.error || texts.notLoaded}
          </Banner>
        )}
        <div className="work">
          <div className="card list">
            {records.loading ? <Skeleton /> : rows.length === 0 && records.error ? null : Slot === 'table' ? table : Slot(list)}
          </div>
          {selectedRow && look.beside && (
            <Beside
              close={() => setSelected(undefined)}
              buttons={
                <>
                  {removes && <ActionButton tone="danger" label="Delete" icon={<Trash2 />} run={() => list.remove(selectedRow)} />}
                  {edits && <ActionButton label="Edit" icon={<Pencil />} run={() => list.edit(selectedRow)} />}
                </>
              }
            >
              {look.beside(selectedRow, list)}
            </Beside>
          )}
        </div>
        <Place.Provider value="inner">{look.below?.(list)}</Place.Provider>
      </section>
    );
  }

  interface FormProps {
    opened: Opened<Row>;
    close: () => void;
    list: RecordList<Row, F>;
    facts: F;
  }
  function RecordForm({ opened, close, list, facts }: FormProps) {
    const form = useForm<Row, F>(opened.start, {
      fields,
      checks: look.checks,
      ask: look.ask,
      send: look.send,
      facts,
      changes: opened.changes,
      closed: close,
      async save(changes, { draft, before }) {
        const outcome = await list.save(before ? ({ ...changes, id: before.id } as Partial<Row>) : changes);
        if (outcome.ok) void look.saved?.({ ...draft, id: outcome.value.id } as Row, before, list);
        return outcome;
      },
    });
    return (
      <Host form={form} title={form.before ? texts.edit : texts.add} saveLabel={texts.save}>
        <Fields form={form} of={fields} />
        {look.extra?.(form, list)}
      </Host>
    );
  }

  function Listed({ parent }: { parent?: Id }) {
    const { project } = useSurroundings();
    const owner = look.parent === null ? undefined : (parent ?? project?.id);
    // Another parent is another list: forms close, searches and selections are forgotten.
    return <List key={owner} parent={owner} />;
  }
  return Object.assign(Listed, { title: look.title, source });
}
