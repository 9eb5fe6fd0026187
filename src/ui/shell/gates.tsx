import type { ComponentType, ReactNode } from 'react';
import { Notice } from './ModuleHost.tsx';
import { useAuth } from './cloud-auth.tsx';
import { useLocalAuth } from './local-auth.tsx';

type Gate = 'cloudSignIn' | 'firstAdministrator' | 'signIn' | 'changePassword';

/** What each gate shows until it opens. One without a screen lets everybody through. */
const screens: Partial<Record<Gate, ComponentType>> = {};

function Closed({ gate, children }: { gate: Gate; children: ReactNode }) {
  const Screen = screens[gate];
  return Screen ? <Screen /> : children;
}

/** An account with the maker's service is asked for only where the application has the address of that service. */
export function CloudSignInGate({ children }: { children: ReactNode }) {
  const { status } = useAuth();
  if (status === 'loading') return <Notice spinner title="Validating your session…" />;
  return status === 'anonymous' ? <Closed gate="cloudSignIn">{children}</Closed> : children;
}

export function LocalAuthGate({ children }: { children: ReactNode }) {
  const { status, user } = useLocalAuth();
  if (status === 'loading') return <Notice spinner title="Loading…" />;
  if (status === 'setup') return <Closed gate="firstAdministrator">{children}</Closed>;
  if (status === 'anonymous') return <Closed gate="signIn">{children}</Closed>;
  return user?.password_must_change ? <Closed gate="changePassword">{children}</Closed> : children;
}
