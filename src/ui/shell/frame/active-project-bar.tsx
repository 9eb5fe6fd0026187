import { FolderOpen, TriangleAlert } from 'lucide-react';
import { openModule } from '../navigation/state.ts';
import { useProjects } from '../session/projects.tsx';
import { useTranslation } from './locale.ts';

/** Shows the active project, and who else is working on it. */
export function ActiveProjectBar({ warning }: { warning?: string }) {
  const { activeProject: project } = useProjects();
  const translate = useTranslation();
  if (!project) return null;
  return (
    <div className="project-bar" data-no-print>
      <FolderOpen />
      <span>{translate('shell.viewingDataFor')}</span>
      <span className="project-dot" style={{ background: project.colour_code || '#93c5fd' }} />
      <b>{project.name}</b>
      {project.client_name && <span className="client">— {project.client_name}</span>}
      <span>{project.status}</span>
      {warning && (
        <span className="warning" role="status">
          <TriangleAlert /> {warning}
        </span>
      )}
      <button type="button" onClick={() => openModule('project-setup')}>
        {translate('shell.switchProject')}
      </button>
    </div>
  );
}
