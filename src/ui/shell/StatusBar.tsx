import { Activity, Save, TriangleAlert } from 'lucide-react';
import { DISPLAY_NAME } from '../../data/product.ts';
import { toIsoDate } from '../../rules/dates.ts';
import { idInWords } from '../../rules/text.ts';
import { useLine } from '../api.ts';
import { useApp } from './app.tsx';
import { useProjects } from './projects.tsx';
import { openDialog } from './state.ts';

export function StatusBar() {
  const { activeModule, lastSaved } = useApp();
  const { activeProject } = useProjects();
  const { open } = useLine();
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
      <span>{idInWords(activeModule)}</span>
      <span>{toIsoDate(new Date())}</span>
    </footer>
  );
}
