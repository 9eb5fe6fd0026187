import { AppProvider } from './app.tsx';
import { AuthProvider } from './cloud-auth.tsx';
import { LocalAuthProvider } from './local-auth.tsx';
import { MainLayout } from './MainLayout.tsx';
import { ProjectProvider } from './projects.tsx';

/** The gates at the start, one in the other, and behind them the window. */
export function Root() {
  return (
    <AuthProvider>
      <LocalAuthProvider>
        <AppProvider>
          <ProjectProvider>
            <MainLayout />
          </ProjectProvider>
        </AppProvider>
      </LocalAuthProvider>
    </AuthProvider>
  );
}
