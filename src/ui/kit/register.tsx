import { Pencil, Plus, Trash2 } from 'lucide-react';
import { type ReactNode, type RefObject, useContext, useDeferredValue, useMemo, useRef, useState } from 'react';
import type { Id } from '../../contract/operation.ts';
import { ActionButton, type Outcome } from './act.tsx';
import { Banner, Figures } from './cards.tsx';
import { type FilterState, Filters, keptRows, searchedText, startState } from './filters.tsx';
import { Fields, type FormState, useForm } from './form.tsx';
import { FormDialog, FormPage } from './form-hosts.tsx';
import type { Look, RecordList } from './look.ts';
import { NOT_LOADED, readAgain } from './read.ts';
import { actionColumn, recordColumns, tickColumn } from './record-columns.tsx';
import { type Facts, type OwnerOf, type RowOf, type Saves, type Source, TEXTS, type Texts, useRecords } from './records.ts';
import { ActionButtons, Beside, CsvButton, Legend, PrintButton, Skeleton, Switch } from './register-parts.tsx';
import { Heading, Place, type Register } from './screen.tsx';
import { useSurroundings } from './surroundings.ts';
import { Table } from './table.tsx';

/** A module's whole screen, a tab, one list under another, or a child list inside a row: its operations, and what is special about it. */
export function register<S extends Source>(source: S & Saves<RowOf<S>>, look: Look<RowOf<S>, Facts<S>> & OwnerOf<S>): Register {
  const texts = { ...TEXTS, noMatch: look.texts?.empty ?? TEXTS.empty, ...look.texts } as Texts<RowOf<S>>;
  const given = { source, look, texts } as unknown as Given;
  return Object.assign((props: { parent?: Id }) => <OfParent {...given} {...props} />, { title: look.title, source });
}

/** Inside, rows are records with an id and nothing else is known of them. */
type Row = { id: Id };
type Known = { rows: Row[]; shown: Row[] };
type List = RecordList<Row, Known>;

interface Given {
  source: Source & Saves<Row>;
  look: Look<Row, Known>;
  texts: Texts<Row>;
}

/** Another parent is another list: forms close, searches and selections are forgotten. */
function OfParent({ parent, ...given }: Given & { parent?: Id }) {
  const { project } = useSurroundings();
  const owner = given.look.parent === null ? undefined : (parent ?? project?.id);
  return <Listed key={owner} {...given} parent={owner} />;
}

interface Opened {
  number: number;
  start: Partial<Row>;
  changes?: Partial<Row>;
}

const NONE: never[] = [];
let formCount = 0;
const NOBODY: ReadonlySet<Id> = new Set();

function Listed({ source, look, texts, parent }: Given & { parent?: Id }) {
  const place = useContext(Place);
  const { mayWrite } = useSurroundings();
  const { facts: known, loading, error, save, remove } = useRecords(source, parent, { by: look.parent, all: look.all, texts });
  const [filter, setFilter] = useState<FilterState>(() => startState(look.filters));
  const [opened, setOpened] = useState<Opened>();
  const [ticked, setTicked] = useState(NOBODY);
  const [selected, setSelected] = useState<Id>();
  const views = Object.keys(look.views ?? {});
  const [view, setView] = useState(views[0]);

  const ordered = useMemo(() => (look.order ? [...known.rows].sort(look.order) : known.rows), [known.rows, look]);
  const textOf = useMemo(() => searchedText(look.search), [look]);
  // The letters typed show at once; the list follows.
  const settled = useDeferredValue(filter);
  const shown = useMemo(() => keptRows(ordered, settled, look, textOf) as Row[], [ordered, settled, look, textOf]);
  // The rows shown are asked for, so that typing in the search does not draw every cell anew.
  const left = useRef(shown);
  left.current = shown;
  const facts = useMemo<Known>(
    () => Object.defineProperty({ ...known, rows: ordered }, 'shown', { get: () => left.current, enumerable: true }),
    [known, ordered],
  );

  const form = useRef<FormState>(undefined);
  const closeForm = () => {
    form.current = undefined;
    setOpened(undefined);
  };

  const writes = mayWrite && Boolean(source.save);
  // One object for the life of the list, so that rows are not drawn again for it.
  const latest = useRef({ facts, save, remove, writes });
  latest.current = { facts, save, remove, writes };
  const list = useMemo<List>(() => {
    // A form that stands open beside the list is left first, which asks when something was typed.
    const open = async (start: Partial<Row>, changes?: Partial<Row>) => {
      if (!form.current || (await form.current.close())) setOpened({ number: ++formCount, start, changes });
    };
    const blank = () => (typeof look.blank === 'function' ? look.blank(latest.current.facts) : look.blank);
    return {
      get facts() {
        return latest.current.facts;
      },
      add: start => void (latest.current.writes && open({ ...blank(), ...start })),
      edit: (row, changes) => void open(row, changes),
      save: (changes, say) => latest.current.save(changes, say),
      remove: row => latest.current.remove(row),
    };
  }, [look]);

  const fields = look.fields ?? NONE;
  const adds = writes && fields.length > 0 && texts.add !== '';
  const edits = writes && fields.length > 0 && texts.edit !== '';
  const removes = mayWrite && Boolean(source.remove);
  const own = useMemo(() => recordColumns(look.columns, fields, look.actions ?? NONE, list, writes), [look, fields, list, writes]);
  const tickable = look.bulk && mayWrite ? shown : undefined;
  const columns = useMemo(() => {
    const all = tickable ? [tickColumn<Row, Known>(ticked, setTicked, tickable), ...own] : [...own];
    if (edits || removes || look.actions) all.push(actionColumn(look.actions, list, edits, removes));
    return all;
  }, [look, tickable, ticked, own, edits, removes, list]);

  const chosen = selected === undefined ? undefined : ordered.find(row => row.id === selected);
  // What a filter hides stays ticked, and counts.
  const marked = look.bulk ? ordered.filter(row => ticked.has(row.id)) : NONE;
  const bulk = look.bulk?.map(action => ({
    ...action,
    async run(rows: Row[]) {
      const ended = await action.run(rows, list);
      if ((ended as Outcome<unknown> | undefined)?.ok !== false) setTicked(NOBODY);
    },
  }));
  const filtered = shown.length < ordered.length;
  const addButton = adds && <ActionButton tone="main" icon={<Plus />} label={texts.addButton ?? texts.add} run={() => list.add()} />;
  const inner = (slot: ((list: List) => ReactNode) | undefined) => slot && <Slot draw={() => slot(list)} />;
  const under = useMemo(() => look.under && ((row: Row) => <Slot draw={() => look.under!(row, list)} />), [look, list]);
  const drawn = look.views?.[view!] ?? 'table';

  const press = (row: Row) => {
    if (look.beside) setSelected(row.id);
    look.click?.(row, list);
  };
  const table = () => (
    <Table<Row, Known>
      label={look.title}
      columns={columns}
      data={shown}
      facts={facts}
      rowTone={look.tint}
      pickedBy={settled}
      selectedId={selected}
      emptyMessage={filtered ? texts.noMatch : texts.empty}
      emptyAction={filtered ? undefined : addButton}
      under={under}
      onRowClick={look.click || look.beside ? press : undefined}
      {...look.table}
    />
  );

  return (
    <section
      className={`register ${place === 'inner' ? 'inner' : ''} ${opened && look.host === FormPage ? 'replaced' : ''}`}
      data-print-area={place === 'screen' || undefined}
    >
      <Heading title={look.title} line={typeof look.line === 'function' ? look.line(facts) : look.line}>
        {marked.length > 0 && <ActionButtons of={bulk} on={marked} list={list} />}
        {look.csv && <CsvButton paper={look.csv} look={look} list={list} />}
        {look.print && <PrintButton paper={look.print} look={look} list={list} />}
        <ActionButtons of={look.buttons} on={shown} list={list} />
        {addButton}
      </Heading>
      {inner(look.above)}
      {look.figures && <Figures of={look.figures(facts)} />}
      {opened && (
        <RecordForm key={opened.number} {...{ look, texts, opened, list, facts }} readOnly={!writes} open={form} close={closeForm} />
      )}
      <div className="controls">
        {(look.search || look.filters || look.toggles) && (
          <Filters
            {...look}
            state={filter}
            onChange={setFilter}
            rows={ordered}
            shown={shown.length}
            facts={facts}
            placeholder={texts.search}
            clear={texts.clear}
          />
        )}
        {look.legend && <Legend of={look.legend} />}
        {views.length > 1 && <Switch names={views} value={view!} onChange={setView} />}
      </div>
      {error !== undefined && (
        <Banner tone="red" role="alert">
          <span className="cut">{error === NOT_LOADED ? texts.notLoaded : error}</span>
          <ActionButton tone="quiet" label="Retry" run={readAgain} />
        </Banner>
      )}
      <div className="work">
        <div className="card list">
          {loading ? <Skeleton /> : error !== undefined && ordered.length === 0 ? null : drawn === 'table' ? table() : inner(drawn)}
        </div>
        {chosen && look.beside && (
          <Beside
            close={() => setSelected(undefined)}
            buttons={
              <>
                {removes && <ActionButton tone="danger" label="Delete" icon={<Trash2 />} run={() => list.remove(chosen)} />}
                {edits && <ActionButton label="Edit" icon={<Pencil />} run={() => list.edit(chosen)} />}
              </>
            }
          >
            <Slot key={chosen.id} draw={() => look.beside!(chosen, list)} />
          </Beside>
        )}
      </div>
      {inner(look.below)}
    </section>
  );
}

/** A piece of the module's own, with a life of its own: it may hold state, and lists in it are lists within a list. */
const Slot = ({ draw }: { draw: () => ReactNode }) => <Place.Provider value="inner">{draw()}</Place.Provider>;

interface FormProps extends Pick<Given, 'look' | 'texts'> {
  opened: Opened;
  open: RefObject<FormState | undefined>;
  close: () => void;
  list: List;
  facts: Known;
  readOnly: boolean;
}

function RecordForm({ look, texts, opened, open, close, list, facts, readOnly }: FormProps) {
  const { fields = NONE, checks, ask, send, host: Host = FormDialog } = look;
  const stored = facts.rows.find(row => row.id === opened.start.id);
  const form = useForm<Row, Known>(stored ?? opened.start, {
    ...{ fields, checks, ask, send, facts, readOnly },
    changes: opened.changes,
    closed: close,
    save: (changes, { before }) => list.save(before ? { ...changes, id: before.id } : changes),
    saved: (row, before) => look.saved?.(row, before, list),
  });
  open.current = form;
  const { before } = form;
  const edit = before && (typeof texts.edit === 'function' ? texts.edit(before) : texts.edit);
  const title = readOnly ? look.title : (edit ?? texts.add);
  return (
    <Host form={form} title={title} saveLabel={typeof texts.save === 'function' ? texts.save(before) : texts.save}>
      <Fields form={form} of={fields} />
      {look.extra?.(form, list)}
    </Host>
  );
}
