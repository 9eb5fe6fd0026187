import { createContext, type ReactNode, useContext, useEffect, useLayoutEffect, useMemo, useState } from 'react';
import { api } from '../api.ts';
import { surround } from '../kit/surroundings.ts';

export interface LocalUser {
  id: number;
  username: string;
  display_name: string;
  email?: string | null;
  role?: { id: number; name: string; display_name: string; permissions: string[] };
  password_must_change?: boolean | number;
}

export interface LocalAuth {
  status: 'loading' | 'setup' | 'anonymous' | 'authenticated';
  user: LocalUser | null;
  /** Module ids; "*" grants all, "viewer:*" grants reading all. */
  permissions: string[];
  can(module: string): boolean;
}

const LocalAuthContext = createContext<LocalAuth | null>(null);

export function useLocalAuth(): LocalAuth {
  const auth = useContext(LocalAuthContext);
  if (!auth) throw new Error('useLocalAuth must be used within LocalAuthProvider');
  return auth;
}

const TOKEN = 'hbk_session_token';

/** The person signed in on this computer. */
export function LocalAuthProvider({ children }: { children: ReactNode }) {
  const [state, setState] = useState<Pick<LocalAuth, 'status' | 'user'>>({ status: 'loading', user: null });

  useEffect(() => {
    const ask = async () => {
      const answer = (await api.localAuth.status(localStorage.getItem(TOKEN) ?? undefined)) as {
        needsSetup?: boolean;
        session?: { user: LocalUser } | null;
      };
      const user = answer.session?.user ?? null;
      setState({ status: user ? 'authenticated' : answer.needsSetup ? 'setup' : 'anonymous', user });
    };
    ask().catch(error => {
      console.error('[accounts] the session could not be read:', error);
      setState({ status: 'anonymous', user: null });
    });
  }, []);

  const auth = useMemo<LocalAuth>(() => {
    const permissions = state.user?.role?.permissions ?? [];
    const all = permissions.includes('*') || permissions.includes('viewer:*');
    return { ...state, permissions, can: module => Boolean(state.user) && (all || permissions.includes(module)) };
  }, [state]);
  const mayWrite = auth.permissions.includes('*') || !auth.permissions.includes('viewer:*');
  useLayoutEffect(() => surround({ mayWrite }), [mayWrite]);

  return <LocalAuthContext value={auth}>{children}</LocalAuthContext>;
}
