import { lazy, Suspense, useEffect } from 'react';
import { followUpdates, useUpdate } from './state.ts';

const UpdateNotices = lazy(() => import('./notices.tsx'));

/** A card while a new version downloads, and a dialog once it can be installed. */
export function UpdateManager() {
  useEffect(followUpdates, []);
  const phase = useUpdate(state => state.phase);
  return <Suspense>{phase && <UpdateNotices />}</Suspense>;
}
