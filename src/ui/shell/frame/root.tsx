import type { ReactNode } from 'react';
import { DialogHost } from '../../kit/dialogs/dialog.tsx';
import { ToastHost } from '../../kit/dialogs/toast.tsx';
import { DesktopQuestions } from '../../kit/files/desktop-questions.tsx';
import { AppProvider } from '../session/app.tsx';
import { AuthProvider } from '../session/cloud-auth.tsx';
import { CloudSignInGate, LocalAuthGate } from '../session/gates.tsx';
import { LocalAuthProvider } from '../session/local-auth.tsx';
import { ProjectProvider } from '../session/projects.tsx';
import { ReloadAfterRestore } from '../system/after-restore.ts';
import { ErrorBoundary } from '../system/error-boundary.tsx';
import { NotificationsProvider } from '../system/notifications.tsx';

/** Wraps the window's content in the nested startup and sign-in gates. */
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
    <ReloadAfterRestore />
  </ErrorBoundary>
);
