import { Activity, Save, TriangleAlert } from 'lucide-react';
import { DISPLAY_NAME } from '../../../data/product.ts';
import { useConnection } from '../../api.ts';
import { useAppContext } from '../../kit/data/app-context.ts';
import { moduleName } from '../navigation/registry.ts';
import { openDialog } from '../navigation/state.ts';
import { useApp } from '../session/app.tsx';
import { useProjects } from '../session/projects.tsx';

export function StatusBar() {
  const { activeModule, lastSaved } = useApp();
  const { activeProject } = useProjects();
  const { open } = useConnection();
  const today = useAppContext(context => context.today);
  return (
    <footer className="status-bar" data-no-print>
      <span>{DISPLAY_NAME}</span>
      {activeProject && (
        <>
          <span className="status-project">{activeProject.name}</span>
          <span>{[activeProject.province, activeProject.status].filter(Boolean).join(' · ')}</span>
        </>
      )}
      <button
        type="button"
        title="System Diagnostics — DB status, version, recent errors, exportable support report"
        aria-label="System Diagnostics"
        onClick={() => openDialog('diagnostics')}
      >
        <Activity /> <span className="wide-only">Diagnostics</span>
      </button>
      {open ? (
        <span>
          <Save /> AutoSave On{lastSaved && ` · ${lastSaved}`}
        </span>
      ) : (
        <span role="alert" className="warning">
          <TriangleAlert /> Connection lost — reconnecting…
        </span>
      )}
      <span>{moduleName(activeModule)}</span>
      <span>{today}</span>
    </footer>
  );
}
