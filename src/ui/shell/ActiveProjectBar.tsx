import { FolderOpen, TriangleAlert } from 'lucide-react';
import { useProjects } from './projects.tsx';
import { openModule } from './state.ts';

/** Says whose data the screen shows, and who else works on them. */
export function ActiveProjectBar({ warning }: { warning?: string }) {
  const { activeProject: project } = useProjects();
  if (!project) return null;
  return (
    <div className="project-bar" data-no-print>
      <FolderOpen />
      <span>Viewing data for:</span>
      <span className="project-dot" style={{ background: project.colour_code || '#93c5fd' }} />
      <b>{project.name}</b>
      {project.client_name && <span>— {project.client_name}</span>}
      <span>{project.status}</span>
      {warning && (
        <span className="warning" role="status">
          <TriangleAlert /> {warning}
        </span>
      )}
      <button type="button" onClick={() => openModule('project-setup')}>
        Switch Project
      </button>
    </div>
  );
}
