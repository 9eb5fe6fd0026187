import { BookOpen, FileText, Plus, Puzzle, Star } from 'lucide-react';
import { type ReactNode, useState } from 'react';
import { CONTRACT_TYPES } from '../../../data/contracts/contract-types.ts';
import { STARTER_TEMPLATES } from '../../../data/contracts/starter-templates.ts';
import { api } from '../../api.ts';
import {
  ActionButton,
  Badge,
  Banner,
  Heading,
  SearchField,
  Tabs,
  UnsavedHere,
  useMayWrite,
  useRead,
  useUnsavedPart,
} from '../../kit/index.ts';
import { ClauseEditor } from './clause-editor.tsx';
import { ContractTypePane, TemplatePreviewPane } from './panes.tsx';
import { codeWithEdition, groupContractTypes, matches, mergeClauseList, type OwnTemplate, type Template } from './rules.ts';
import { ContractTemplateEditor } from './template-editor.tsx';
import './contract-templates.css';

const TYPES = 'Contract & Tender Types';
const LIBRARY = 'Template Library';
const STARTERS = 'Starter Templates';
const CLAUSES = 'Clause Library';

const TABS = [
  { title: TYPES, icon: <BookOpen /> },
  { title: LIBRARY, icon: <FileText /> },
  { title: STARTERS, icon: <Star /> },
  { title: CLAUSES, icon: <Puzzle /> },
];

const NEW_CLAUSE = 'new';

/** What the screen shows. `selected` is a type's code, a template's id or a clause's key. */
interface View {
  tab: string;
  selected?: string | number;
  /** What the template editor started from, while it is open. */
  editing?: Partial<OwnTemplate>;
}

interface ListRowProps {
  chip?: string;
  title: string | null;
  line?: string | null;
  isSelected: boolean;
  onSelect: () => void;
}

const LibraryListRow = ({ chip, title, line, isSelected, onSelect }: ListRowProps) => (
  <button type="button" className="library-row" title={title ?? undefined} aria-current={isSelected} onClick={onSelect}>
    {chip && <Badge tone="blue">{chip}</Badge>}
    <span className="cut">{title}</span>
    {line && <small className="cut quiet">{line}</small>}
  </button>
);

export default function ContractTemplates() {
  const mayWrite = useMayWrite();
  const own = useRead(api.getContractTemplates);
  const ownClauses = useRead(api.getContractClauses);
  const clauses = mergeClauseList(ownClauses.data ?? []);
  const [typed, setTyped] = useState('');
  const [{ tab, selected, editing }, setView] = useState<View>({ tab: TYPES, selected: CONTRACT_TYPES[0]!.code });
  // A React key that resets the pane's form at every change of the view.
  const [turn, setTurn] = useState(0);
  const unsaved = useUnsavedPart();

  async function show(view: Partial<View>) {
    if (!(await unsaved.mayLeave())) return;
    setView({ tab, selected, ...view });
    setTurn(turn + 1);
  }
  const templatesOf = (name: string): Template[] => (name === STARTERS ? STARTER_TEMPLATES : (own.data ?? []));
  function openTab(name: string) {
    const first = name === TYPES ? CONTRACT_TYPES[0]!.code : name === CLAUSES ? clauses[0]?.key : templatesOf(name)[0]?.id;
    return show({ tab: name, selected: first });
  }
  const edit = (start: Partial<OwnTemplate>) => show({ editing: start });
  const selectable = (key: string | number) => ({ isSelected: key === selected, onSelect: () => show({ selected: key }) });

  function rows(): ReactNode {
    if (tab === TYPES) {
      const found = CONTRACT_TYPES.filter(({ code, name, use, group, basis }) => matches(typed, code, name, use, group, basis));
      return groupContractTypes(found).flatMap(({ group, items }) => [
        <h3 key={group}>{group}</h3>,
        ...items.map(type => <LibraryListRow key={type.code} chip={codeWithEdition(type)} title={type.name} {...selectable(type.code)} />),
      ]);
    }
    if (tab === CLAUSES) {
      return clauses
        .filter(({ title, category, body }) => matches(typed, title, category, body))
        .map(({ key, id, title, category }) => (
          <LibraryListRow key={key} title={title} line={id ? category : `${category} · starter`} {...selectable(key)} />
        ));
    }
    if (templatesOf(tab).length === 0) {
      return <p className="quiet">{own.loading ? 'Loading…' : 'No custom templates yet. Start from a type or a starter template.'}</p>;
    }
    return templatesOf(tab)
      .filter(({ name, type, body }) => matches(typed, name, type, body))
      .map(({ id, name, type }) => <LibraryListRow key={id} title={name} line={type} {...selectable(id)} />);
  }

  function pane(): ReactNode {
    if (editing) return <ContractTemplateEditor start={editing} clauses={clauses} onClose={() => setView({ tab, selected })} />;
    if (tab === CLAUSES) {
      const entry = clauses.find(({ key }) => key === selected);
      if (!entry && selected !== NEW_CLAUSE) return <p className="quiet">Select a clause, or + to write a new one.</p>;
      return <ClauseEditor key={selected} entry={entry} onDone={key => setView({ tab, selected: key })} />;
    }
    const type = tab === TYPES && CONTRACT_TYPES.find(({ code }) => code === selected);
    if (type) return <ContractTypePane type={type} onEdit={edit} />;
    const template = templatesOf(tab).find(({ id }) => id === selected);
    if (template) return <TemplatePreviewPane template={template} onEdit={edit} onDeleted={() => setView({ tab })} />;
    return <p className="quiet">Select an item on the left to preview it.</p>;
  }

  return (
    <div className="screen contract-templates" data-company-wide>
      <Heading title="Contract Template Library" line="Pre-built and custom contract templates with merge field support">
        {mayWrite && <ActionButton tone="main" label="New Template" icon={<Plus />} run={() => edit({})} />}
      </Heading>
      <Tabs of={TABS} value={tab} onChange={openTab} />
      {own.error !== undefined && <Banner tone="red">Could not load contract templates</Banner>}
      {ownClauses.error !== undefined && <Banner tone="red">Could not load clauses</Banner>}
      <div className="library">
        <nav className="card" aria-label={tab}>
          <search>
            <SearchField placeholder="Search — e.g. bond, CCDC 3, tender" value={typed} onChange={setTyped} />
            {tab === CLAUSES && mayWrite && (
              <ActionButton iconOnly label="New clause" icon={<Plus />} run={() => show({ selected: NEW_CLAUSE })} />
            )}
          </search>
          <div key={tab} className="library-rows">
            {rows()}
          </div>
        </nav>
        <UnsavedHere value={unsaved.here}>
          <section key={turn} className="card padded pane">
            {pane()}
          </section>
        </UnsavedHere>
      </div>
    </div>
  );
}
