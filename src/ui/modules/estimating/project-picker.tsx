import { FolderOpen, Plus } from 'lucide-react';
import { clientOf } from '../../../rules/projects/projects.ts';
import { sameText } from '../../../rules/values/text.ts';
import { num } from '../../../rules/values/values.ts';
import { ActionButton, Badge, EmptyState, Heading, type Project } from '../../kit/index.ts';
import { openModule, selectProject, useProjects } from '../../shell/index.ts';
import { scopeColourStyle } from './controls.tsx';
import { roundedCad } from './formats.ts';

const isActive = (project: Project) => Number(sameText(project.status, 'active'));
const activeAndLatestFirst = (a: Project, b: Project) =>
  isActive(b) - isActive(a) || (b.updated_at ?? '').localeCompare(a.updated_at ?? '');

export function ProjectPicker() {
  const { projects, loading } = useProjects();
  const createProject = () => openModule('project-setup');
  return (
    <div className="screen">
      <Heading title="Estimating" line="Select a project to view or create estimates" />
      {projects.length === 0 && !loading && (
        <EmptyState
          icon={<FolderOpen />}
          title="No projects yet"
          message="Create a project first, then come back to start estimating"
          action={<ActionButton label="New Project" icon={<Plus />} tone="main" run={createProject} />}
        />
      )}
      {projects.length > 0 && (
        <div className="project-picker">
          <h2>Choose a project</h2>
          {projects.toSorted(activeAndLatestFirst).map(project => (
            <button
              key={project.id}
              type="button"
              className="card"
              style={scopeColourStyle({ color: project.colour_code || '#3b82f6' })}
              onClick={() => selectProject(project)}
            >
              <span>
                <strong>{project.name}</strong>
                <small className="quiet">{[clientOf(project) || '—', project.project_code].filter(Boolean).join(' · ')}</small>
              </span>
              {num(project.contract_value) > 0 && roundedCad(project.contract_value)}
              <Badge tone={project.status === 'Active' ? 'green' : 'gray'}>{project.status || 'Active'}</Badge>
            </button>
          ))}
          <ActionButton label="Create new project" icon={<Plus />} run={createProject} />
        </div>
      )}
    </div>
  );
}
