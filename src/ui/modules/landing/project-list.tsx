import { Archive, Building2, Eye, LayoutGrid, List, ReceiptText, SearchX, TriangleAlert } from 'lucide-react';
import { type CSSProperties, type ReactNode, useCallback, useMemo, useState } from 'react';
import { clientOf } from '../../../rules/projects/projects.ts';
import { num } from '../../../rules/values/values.ts';
import {
  ActionButton,
  type Column,
  companyMoney,
  EmptyState,
  type Project,
  readAgain,
  SearchField,
  StatusBadge,
  Switch,
  Table,
} from '../../kit/index.ts';
import { useLocalAuth } from '../../shell/index.ts';
import { NewProject } from './panels.tsx';
import { type Health, healthOf, isListed, type ListView } from './rules.ts';
import { useNarrowWindow } from './window-width.ts';

export type ProjectAction = 'view' | 'invoice' | 'archive';

const codeOf = (project: Project) => project.project_code || `#${project.id}`;
const colourOf = (project: Project) => ({ '--project': project.colour_code || '#3b82f6' }) as CSSProperties;

function HealthMark({ project }: { project: Project }) {
  const health = healthOf(project);
  const words = health.replace('-', ' ').replace(/(^|\s)\S/g, letter => letter.toUpperCase());
  return <span className={`health-mark ${health === 'on-track' || health === 'at-risk' ? health : 'delayed'}`}>{words}</span>;
}

const Progress = ({ project }: { project: Project }) => (
  <span
    className="project-progress"
    style={{ ...colourOf(project), '--done': `${Math.min(100, num(project.progress))}%` } as CSSProperties}
  />
);

/** "Hamilton · ON". Omits the province if the location already ends with it. */
function placeOf({ location, province }: Project): string {
  const named = province && location?.trim().endsWith(province);
  return [location || '—', !named && province].filter(Boolean).join(' · ');
}

function ProjectCard({ project, onSelect }: { project: Project; onSelect: () => void }) {
  return (
    <button type="button" className="card project-card" style={colourOf(project)} onClick={onSelect}>
      <span className="line">
        <strong className="cut">{project.name}</strong>
        <StatusBadge status={project.status} />
      </span>
      <span className="quiet cut">{clientOf(project) || '—'}</span>
      <span className="quiet cut">{placeOf(project)}</span>
      <span className="line">
        <span>Progress</span>
        <span>{Math.round(num(project.progress))}%</span>
      </span>
      <Progress project={project} />
      <span className="line">
        <strong>{companyMoney(project.contract_value)}</strong>
        <HealthMark project={project} />
      </span>
    </button>
  );
}

interface SortHeaderProps {
  label: string;
  field: keyof Project;
  view: Pick<ListView, 'sortKey' | 'sortDir'>;
  onSort: (field: keyof Project) => void;
}

function SortHeader({ label, field, view: { sortKey, sortDir }, onSort }: SortHeaderProps) {
  const sorted = sortKey === field;
  return (
    <button
      type="button"
      className={sorted ? 'sorted' : undefined}
      aria-label={sorted ? `${label}, sorted ${sortDir === 'asc' ? 'ascending' : 'descending'}` : undefined}
      onClick={() => onSort(field)}
    >
      {label}
      <span aria-hidden="true">{sorted ? (sortDir === 'asc' ? '↑' : '↓') : '↕'}</span>
    </button>
  );
}

interface ProjectTableProps extends Omit<SortHeaderProps, 'label' | 'field'> {
  projects: Project[];
  onAction: (action: ProjectAction, project: Project) => void;
}

function ProjectTable({ projects, view, onSort, onAction }: ProjectTableProps) {
  const mayArchive = useLocalAuth().canWrite('project-setup');
  // Narrow windows hide columns to leave room for the project names.
  const isLaptop = useNarrowWindow(1439);
  const isSmall = useNarrowWindow(1200);
  // The buttons stay in sight when the table is scrolled, and would cover the ends of amounts. A click on the row opens the project, too.
  const hasButtons = !useNarrowWindow(800);
  const columns = useMemo((): Column<Project>[] => {
    const sorted = (field: keyof Project, label: string, column: Column<Project>): Column<Project> => ({
      key: field,
      label,
      head: <SortHeader label={label} field={field} view={view} onSort={onSort} />,
      ...column,
    });
    const action = (label: string, kind: ProjectAction, icon: ReactNode, project: Project) => (
      <button type="button" className="icon-button" title={label} aria-label={label} onClick={() => onAction(kind, project)}>
        {icon}
      </button>
    );
    const buttons: Column<Project> = {
      show: project => (
        <span className="row-actions">
          {action('View project', 'view', <Eye />, project)}
          {action('Create invoice', 'invoice', <ReceiptText />, project)}
          {mayArchive && action('Archive project', 'archive', <Archive />, project)}
        </span>
      ),
      fit: true,
    };
    const id = sorted('id', 'ID', {
      value: codeOf,
      show: project => <code title={`Project ID ${project.id}`}>{codeOf(project)}</code>,
      fit: true,
    });
    return [
      { show: project => <i className="project-dot" style={colourOf(project)} />, fit: true },
      ...(isLaptop ? [] : [id]),
      sorted('name', 'Project', {
        show: project => <b title={[project.name, codeOf(project), clientOf(project)].filter(Boolean).join(' · ')}>{project.name}</b>,
      }),
      ...(isSmall ? [] : [sorted('client_name', 'Client', { show: project => clientOf(project) || '—' })]),
      sorted('status', 'Status', { show: project => <StatusBadge status={project.status} />, fit: true }),
      sorted('contract_value', 'Contract', { as: companyMoney, align: 'right' }),
      sorted('progress', 'Progress', {
        show: project => (
          <>
            <Progress project={project} /> {Math.round(num(project.progress))}%
          </>
        ),
        fit: true,
      }),
      sorted('health', 'Health', { show: project => <HealthMark project={project} />, fit: true }),
      ...(hasButtons ? [buttons] : []),
    ];
  }, [view, onSort, onAction, mayArchive, isLaptop, isSmall, hasButtons]);
  return <Table columns={columns} data={projects} onRowClick={project => onAction('view', project)} label="Projects" />;
}

const HEALTH: Record<string, Health> = { All: 'all', 'On Track': 'on-track', 'At Risk': 'at-risk', Delayed: 'delayed' };

interface ProjectListProps {
  projects: readonly Project[];
  error?: string;
  shown: Project[];
  view: ListView;
  onView: (changes: Partial<ListView>) => void;
  onAction: (action: ProjectAction, project: Project) => void;
}

/** The project list with its search and filters, as a table or as cards. */
export function ProjectList({ projects, error, shown, view, onView, onAction }: ProjectListProps) {
  const [grid, setGrid] = useState(false);
  const { search, health, sortKey, sortDir } = view;
  const sort = useCallback(
    (field: keyof Project) => onView({ sortKey: field, sortDir: field === sortKey && sortDir === 'asc' ? 'desc' : 'asc' }),
    [onView, sortKey, sortDir],
  );
  return (
    <>
      <div className="filters" data-no-print>
        <SearchField placeholder="Search projects…" value={search} onChange={typed => onView({ search: typed })} />
        <span className="line">
          Health:
          <Switch
            label="Health"
            names={Object.keys(HEALTH)}
            value={Object.keys(HEALTH).find(name => HEALTH[name] === health)!}
            onChange={name => onView({ health: HEALTH[name] })}
          />
        </span>
        {(health !== 'all' || search) && (
          <button type="button" className="link" onClick={() => onView({ health: 'all', search: '' })}>
            Clear
          </button>
        )}
        <span className="count quiet">
          {shown.length}/{projects.filter(isListed).length}
        </span>
        <button type="button" className="icon-button" title="Grid" aria-pressed={grid} onClick={() => setGrid(true)}>
          <LayoutGrid />
        </button>
        <button type="button" className="icon-button" title="List" aria-pressed={!grid} onClick={() => setGrid(false)}>
          <List />
        </button>
      </div>
      {projects.length === 0 && error ? (
        <EmptyState
          icon={<TriangleAlert />}
          title="Could not load projects"
          message={error}
          action={<ActionButton label="Try again" run={readAgain} />}
        />
      ) : projects.length === 0 ? (
        <EmptyState
          icon={<Building2 />}
          title="No projects yet"
          message="Create your first project to get started"
          action={<NewProject label="Create Project" />}
        />
      ) : shown.length === 0 ? (
        <NoMatch search={search.trim()} onClear={() => onView(search.trim() ? { search: '' } : { health: 'all', card: undefined })} />
      ) : grid ? (
        <div className="project-cards">
          {shown.map(project => (
            <ProjectCard key={project.id} project={project} onSelect={() => onAction('view', project)} />
          ))}
        </div>
      ) : (
        <section className="card list">
          <ProjectTable projects={shown} view={view} onSort={sort} onAction={onAction} />
        </section>
      )}
    </>
  );
}

const NoMatch = ({ search, onClear }: { search: string; onClear: () => void }) => (
  <EmptyState
    icon={<SearchX />}
    title={search ? `No projects match "${search}"` : 'No projects match these filters'}
    action={
      <button type="button" className="link" onClick={onClear}>
        {search ? 'Clear search' : 'Clear filters'}
      </button>
    }
  />
);
