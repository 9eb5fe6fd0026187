import type { ReactNode } from 'react';
import { DesktopQuestions } from '../kit/desktop-questions.tsx';
import { DialogHost } from '../kit/dialog.tsx';
import { ToastHost } from '../kit/toast.tsx';
import { AppProvider } from './app.tsx';
import { AuthProvider } from './cloud-auth.tsx';
import { ErrorBoundary } from './ErrorBoundary.tsx';
import { CloudSignInGate, LocalAuthGate } from './gates.tsx';
import { LocalAuthProvider } from './local-auth.tsx';
import { NotificationsProvider } from './notifications.tsx';
import { ProjectProvider } from './projects.tsx';

/** The gates at the start, one in the other, and behind them what the window shows. */
export const Root = ({ children }: { children: ReactNode }) => (
  <ErrorBoundary>
    <AuthProvider>
      <CloudSignInGate>
        <LocalAuthProvider>
          <LocalAuthGate>
            <AppProvider>
              <ProjectProvider>
                <NotificationsProvider>{children}</NotificationsProvider>
              </ProjectProvider>
            </AppProvider>
          </LocalAuthGate>
        </LocalAuthProvider>
      </CloudSignInGate>
    </AuthProvider>
    <DialogHost />
    <DesktopQuestions />
    <ToastHost />
  </ErrorBoundary>
);
