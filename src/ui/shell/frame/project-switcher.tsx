import { ChevronDown, Plus, X } from 'lucide-react';
import { useState } from 'react';
import { searchable } from '../../../rules/values/values.ts';
import { Badge } from '../../kit/controls/cards.tsx';
import { DropDown, walkMenu } from '../../kit/controls/menu.tsx';
import type { Project } from '../../kit/data/app-context.ts';
import type { Tone } from '../../kit/data/choices.ts';
import { newProject, perform } from '../navigation/commands.ts';
import { selectProject, useProjects } from '../session/projects.tsx';

/** Projects that have the typed text in their name, client, code or status. */
function matchingProjects(projects: Project[], typed: string): Project[] {
  const query = searchable(typed.trim());
  return projects.filter(({ name, client, client_name, project_code, status }) =>
    searchable([name, client, client_name, project_code, status].filter(Boolean).join(' ')).includes(query),
  );
}

const CHIPS: Record<string, Tone> = { active: 'green', completed: 'gray', cancelled: 'red', 'on-hold': 'orange' };

const Dot = ({ colour }: { colour: string }) => <span className="project-dot" style={{ background: colour }} />;

export function ProjectSwitcher() {
  const { activeProject } = useProjects();
  const name = activeProject?.name ?? '';
  return (
    <DropDown
      label={activeProject ? `Project: ${name} ${activeProject.client_name ?? ''}`.trim() : 'Select project (click here)'}
      title={name || undefined}
      className="project-switcher"
      data-active-project-name={name}
      face={
        <>
          <Dot colour={activeProject ? activeProject.colour_code || '#64748b' : '#f59e0b'} />
          <span className={activeProject ? 'project-names' : 'project-names none'}>
            <b>{name || 'Select Project (click here)'}</b> {activeProject?.client_name && <small>{activeProject.client_name}</small>}
          </span>
          <ChevronDown />
        </>
      }
    >
      {close => <ProjectList onPicked={close} />}
    </DropDown>
  );
}

function ProjectList({ onPicked }: { onPicked: () => void }) {
  const { projects } = useProjects();
  const [typed, setTyped] = useState('');
  const matches = matchingProjects(projects, typed);
  const pick = (project: Project) => {
    onPicked();
    selectProject(project);
  };
  return (
    <div role="menu" tabIndex={-1} onKeyDown={walkMenu}>
      <div className="project-search">
        <button
          type="button"
          className="link"
          onClick={() => {
            onPicked();
            perform(newProject);
          }}
        >
          <Plus /> New Project
        </button>
        <div className="search-box">
          <input
            autoFocus
            className="input"
            placeholder="Search projects…"
            aria-label="Search projects"
            value={typed}
            onChange={event => setTyped(event.target.value)}
            onKeyDown={event => {
              if (event.key !== 'Enter' || !matches[0]) return;
              // Otherwise the same key press would reopen the list once the button has the focus again.
              event.preventDefault();
              pick(matches[0]);
            }}
          />
          {typed && (
            <button type="button" className="icon-button" title="Clear search" aria-label="Clear search" onClick={() => setTyped('')}>
              <X />
            </button>
          )}
        </div>
        {typed.trim() && (
          <small>
            {matches.length} of {projects.length} project{projects.length === 1 ? '' : 's'}
          </small>
        )}
      </div>
      <div className="project-list">
        {matches.map(project => (
          <button key={project.id} type="button" role="menuitem" onClick={() => pick(project)}>
            <Dot colour={project.colour_code || '#3b82f6'} />
            <span className="project-names">
              <b>{project.name}</b>
              <small>{project.client || project.client_name}</small>
            </span>
            {project.status && <Badge tone={CHIPS[project.status.toLowerCase()] ?? 'yellow'}>{inWords(project.status)}</Badge>}
          </button>
        ))}
        {projects.length === 0 && <p>No projects yet</p>}
        {projects.length > 0 && matches.length === 0 && <p>No projects match "{typed}"</p>}
      </div>
    </div>
  );
}

/** "on-hold" reads "On hold". */
const inWords = (status: string) => status.charAt(0).toUpperCase() + status.slice(1).replace('-', ' ');
