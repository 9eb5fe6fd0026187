import { createContext, type ReactNode, useContext } from 'react';

export interface CloudAuth {
  mode: 'cloud' | 'offline';
  status: 'offline' | 'loading' | 'anonymous' | 'authenticated';
  user: { id: string; email: string; [more: string]: unknown } | null;
  org: Record<string, unknown> | null;
  permissions: Record<string, boolean> | null;
  accessToken: string | null;
  error: Error | null;
  can(module: string): boolean;
}

const offline: CloudAuth = {
  mode: 'offline',
  status: 'offline',
  user: null,
  org: null,
  permissions: null,
  accessToken: null,
  error: null,
  can: () => true,
};

const AuthContext = createContext<CloudAuth | null>(null);

export function useAuth(): CloudAuth {
  const auth = useContext(AuthContext);
  if (!auth) throw new Error('useAuth must be used within AuthProvider');
  return auth;
}

/** The account with the maker's cloud service. Without an address of that service the application works offline. */
export function AuthProvider({ children }: { children: ReactNode }) {
  return <AuthContext value={offline}>{children}</AuthContext>;
}
