import { lazy, Suspense, useEffect } from 'react';
import { DialogHost } from '../kit/dialog.tsx';
import { RulesUpdatedBanner } from '../kit/jurisdiction-banners.tsx';
import { ActiveProjectBar } from './ActiveProjectBar.tsx';
import { useApp } from './app.tsx';
import { useDayPlannerAlerts } from './day-planner-alerts.ts';
import { KeyboardShortcuts } from './KeyboardShortcuts.tsx';
import { prefetchWhenIdle } from './lazy-module.ts';
import { MenuBar } from './MenuBar.tsx';
import { ModuleHost } from './ModuleHost.tsx';
import { Prompts } from './Prompts.tsx';
import { useProjectLock } from './project-lock.ts';
import { useProjects } from './projects.tsx';
import { prompts } from './prompts.ts';
import { Ribbon } from './Ribbon.tsx';
import { SearchModal } from './SearchModal.tsx';
import { StatusBar } from './StatusBar.tsx';
import { openDialog, openModule, useWindowState } from './state.ts';
import { TitleBar } from './TitleBar.tsx';
import { recordUsageEvent } from './usage-events.ts';

const Dialog = lazy(() => import('./Dialogs.tsx'));

/** The window once someone is signed in. */
export function MainLayout() {
  const { activeModule } = useApp();
  const { activeProject } = useProjects();
  const warning = useProjectLock(activeProject?.id);
  useDayPlannerAlerts();
  useEffect(() => {
    recordUsageEvent('module_open', { module: activeModule });
    return prefetchWhenIdle(activeModule);
  }, [activeModule]);
  return (
    <div className="app-shell-bg">
      <TitleBar />
      <MenuBar />
      <RulesUpdatedBanner onOpen={() => openModule('settings', { tab: 'rules' })} />
      <Ribbon />
      {activeModule !== 'landing' && <ActiveProjectBar warning={warning} />}
      <main className="content-surface">
        <ModuleHost active={activeModule} />
      </main>
      <StatusBar />
      <SearchModal />
      <Dialogs />
      <Prompts of={prompts} />
      <KeyboardShortcuts />
      <DialogHost />
    </div>
  );
}

const closeDialog = () => openDialog();

/** The window's own dialogs come with their first opening. */
function Dialogs() {
  const dialog = useWindowState(state => state.dialog);
  return (
    dialog &&
    dialog !== 'shortcuts' && (
      <Suspense>
        <Dialog of={dialog} onClose={closeDialog} />
      </Suspense>
    )
  );
}
