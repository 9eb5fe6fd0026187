import { FileUp, LayoutTemplate, Plus } from 'lucide-react';
import { useDeferredValue, useMemo, useState } from 'react';
import type { Project } from '../../../contract/projects.ts';
import { api } from '../../api.ts';
import {
  ActionButton,
  type Choices,
  chooseTextFile,
  Heading,
  ImportPreview,
  outcomeOf,
  ReadFailure,
  SearchField,
  Switch,
  showDialog,
  Table,
  toast,
  useMayWrite,
} from '../../kit/index.ts';
import { useApp, useLocalAuth, useModuleRequest, useProjects } from '../../shell/index.ts';
import { openProject } from './actions.ts';
import { PROJECT_COLOURS, PROJECT_HEALTH, PROJECT_STATUSES } from './choices.ts';
import { projectColumns } from './columns.tsx';
import { FILE_COLUMNS, FILE_HINT, importProjects, readProjects } from './import.ts';
import { Library } from './library.tsx';
import { type OpenedForm, ProjectForm } from './project-form.tsx';
import { blankProject, type Filter, filterProjects, isArchived, marketOf, projectInForm } from './rules.ts';
import './project-setup.css';
import { TemplatePicker } from './template-dialogs.tsx';
import { type Template, templateFields } from './templates.ts';

const NO_FILTER: Filter = { typed: '', status: '', health: '', archived: false };

/** The project can still be created if fetching a code fails. */
async function nextCode(): Promise<string> {
  const answer = await api.getNextProjectCode().catch(() => undefined);
  const outcome = outcomeOf(answer);
  return (outcome.ok && outcome.value?.code) || '';
}

/** The project list, where projects are created, opened, edited and imported. */
export default function ProjectSetup() {
  const { projects, loading, error } = useProjects();
  const { settings } = useApp();
  const mayWrite = useMayWrite();
  const mayRemove = useLocalAuth().canWrite('project-setup');
  const market = marketOf(settings);
  const [filter, setFilter] = useState(NO_FILTER);
  const [opened, setOpened] = useState<OpenedForm>();

  const settled = useDeferredValue(filter);
  const shown = useMemo(() => filterProjects(projects, settled), [projects, settled]);
  const columns = useMemo(
    () => projectColumns(project => setOpened({ start: projectInForm(project, market) }), { mayWrite, mayRemove }),
    [market, mayWrite, mayRemove],
  );

  const create = async (template?: Template) => {
    const colour_code = PROJECT_COLOURS[Math.floor(Math.random() * PROJECT_COLOURS.length)]!;
    const start = { ...blankProject(settings, new Date()), colour_code, project_code: await nextCode() };
    setOpened({ start: { ...start, ...(template && templateFields(template)) }, template });
  };
  const createFromTemplate = async () => {
    const template = await showDialog<Template>(close => <TemplatePicker onClose={close} />);
    if (!template) return;
    await create(template);
    toast(`Template "${template.name}" loaded — fill in project details and save`, { icon: <LayoutTemplate /> });
  };
  const importFile = async () => {
    const text = await chooseTextFile('.csv');
    if (text === undefined) return;
    const file = readProjects(text, settings, projects, new Date());
    await showDialog(close => <ImportPreview noun="project" columns={FILE_COLUMNS} {...file} run={importProjects} onClose={close} />);
  };
  useModuleRequest(request => {
    if (request.action === 'new' && mayWrite) void create();
  });

  const newProject = mayWrite && <ActionButton adds tone="main" label="New Project" icon={<Plus />} run={() => create()} />;
  return (
    <section className="register project-setup" data-print-area data-company-wide>
      <Heading title="Projects">
        {mayWrite && (
          <>
            <ActionButton label="From Template" icon={<LayoutTemplate />} run={() => void createFromTemplate()} />
            <ActionButton label="Import CSV" icon={<FileUp />} hint={FILE_HINT} run={importFile} />
            {newProject}
          </>
        )}
      </Heading>
      <FilterBar filter={filter} onChange={setFilter} projects={projects} shown={shown.length} />
      <ReadFailure error={error} />
      <div className="work">
        <div className="card list">
          {loading || (error && projects.length === 0) ? null : (
            <Table
              label="Projects"
              columns={columns}
              data={shown}
              onRowClick={openProject}
              emptyMessage={
                projects.length === 0 ? "No projects yet. Click 'New Project' to create your first one." : 'No projects match your filters.'
              }
              emptyAction={projects.length === 0 && newProject}
            />
          )}
        </div>
      </div>
      {mayWrite && <Library />}
      {opened && <ProjectForm {...opened} market={market} onClose={() => setOpened(undefined)} />}
    </section>
  );
}

interface FilterBarProps {
  filter: Filter;
  onChange: (filter: Filter) => void;
  projects: readonly Project[];
  shown: number;
}

function FilterBar({ filter, onChange, projects, shown }: FilterBarProps) {
  const { typed, status, health, archived } = filter;
  const archivedCount = projects.filter(isArchived).length;
  const chips = (label: string, key: 'status' | 'health', { options }: Choices) => {
    const picked = options.find(one => one.value === filter[key]);
    const pick = (name: string) => onChange({ ...filter, [key]: options.find(one => one.label === name)?.value ?? '' });
    return (
      <span className="line">
        <span className="quiet">{label}:</span>
        <Switch label={label} names={['All', ...options.map(one => one.label)]} value={picked?.label ?? 'All'} onChange={pick} />
      </span>
    );
  };
  return (
    <search className="stack">
      <div className="filters">
        <SearchField placeholder="Search projects…" value={typed} onChange={typed => onChange({ ...filter, typed })} />
        <output className="quiet">
          {shown}/{projects.length}
        </output>
        <button type="button" className="button" aria-pressed={archived} onClick={() => onChange({ ...filter, archived: !archived })}>
          {archived ? 'Hide Archived' : `Show Archived${archivedCount > 0 ? ` (${archivedCount})` : ''}`}
        </button>
        {(typed || status || health) && (
          <button type="button" className="link" onClick={() => onChange({ ...NO_FILTER, archived })}>
            Clear filters
          </button>
        )}
      </div>
      <div className="filters">
        {chips('Status', 'status', PROJECT_STATUSES)}
        {chips('Health', 'health', PROJECT_HEALTH)}
      </div>
    </search>
  );
}
