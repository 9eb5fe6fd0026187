import { useEffect } from 'react';
import { ConfirmHost } from '../kit/confirm.tsx';
import { LegalDocViewer } from '../kit/legal.tsx';
import { ToastHost } from '../kit/toast.tsx';
import { ActiveProjectBar } from './ActiveProjectBar.tsx';
import { useApp } from './app.tsx';
import { KeyboardShortcuts } from './KeyboardShortcuts.tsx';
import { prefetchWhenIdle } from './lazy-module.ts';
import { MenuBar } from './MenuBar.tsx';
import { ModuleHost } from './ModuleHost.tsx';
import { useProjectLock } from './project-lock.ts';
import { useProjects } from './projects.tsx';
import { Ribbon } from './Ribbon.tsx';
import { SearchModal } from './SearchModal.tsx';
import { StatusBar } from './StatusBar.tsx';
import { SystemDiagnostics } from './SystemDiagnostics.tsx';
import { openDialog, useWindowState } from './state.ts';
import { TitleBar } from './TitleBar.tsx';

/** The window once someone is signed in. */
export function MainLayout() {
  const { activeModule } = useApp();
  const { activeProject } = useProjects();
  const warning = useProjectLock(activeProject?.id);
  useEffect(() => prefetchWhenIdle(activeModule), [activeModule]);
  return (
    <div className="app-shell-bg">
      <TitleBar />
      <MenuBar />
      <Ribbon />
      {activeModule !== 'landing' && <ActiveProjectBar warning={warning} />}
      <main className="content-surface">
        <ModuleHost active={activeModule} />
      </main>
      <StatusBar />
      <SearchModal />
      <Dialogs />
      <KeyboardShortcuts />
      <ToastHost />
      <ConfirmHost />
    </div>
  );
}

const close = () => openDialog();

function Dialogs() {
  const dialog = useWindowState(state => state.dialog);
  switch (dialog) {
    case 'diagnostics':
      return <SystemDiagnostics onClose={close} />;
    case 'EULA':
    case 'TERMS_OF_SERVICE':
    case 'PRIVACY_POLICY':
      return <LegalDocViewer open doc={dialog} onClose={close} />;
    default:
      return null;
  }
}
