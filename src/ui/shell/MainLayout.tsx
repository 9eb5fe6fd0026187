import { useEffect } from 'react';
import { ConfirmHost } from '../kit/confirm.tsx';
import { ToastHost } from '../kit/toast.tsx';
import { useApp } from './app.tsx';
import { prefetchWhenIdle } from './lazy-module.ts';
import { ModuleHost } from './ModuleHost.tsx';
import { Ribbon } from './Ribbon.tsx';

/** The window once someone is signed in. */
export function MainLayout() {
  const { activeModule } = useApp();
  useEffect(() => prefetchWhenIdle(activeModule), [activeModule]);
  return (
    <div className="app-shell-bg">
      <Ribbon />
      <main className="content-surface">
        <ModuleHost active={activeModule} />
      </main>
      <ToastHost />
      <ConfirmHost />
    </div>
  );
}
