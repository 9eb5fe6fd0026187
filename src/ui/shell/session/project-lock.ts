import { useEffect, useState } from 'react';
import { api } from '../../api.ts';
import { useRead } from '../../kit/data/read.ts';

const HEARTBEAT_MS = 60_000;

/** Acquires or renews the project's lock. Returns the holder if it is someone else. */
async function keepLock(project: number): Promise<string | undefined> {
  // After a reload the lock may still be ours; then only the heartbeat succeeds.
  const kept = await api.projectLock.heartbeat(project);
  if (kept.ok) return undefined;
  const acquired = await api.projectLock.acquire(project);
  if (acquired.ok || !('lock' in acquired) || !acquired.lock) return undefined;
  return `${acquired.lock.lockedBy} on ${acquired.lock.machine} is working on this project`;
}

/**
 * In a shared data folder, locks the project for this computer. The lock is advisory: it returns a warning while another computer
 * holds it, but blocks nothing.
 */
export function useProjectLock(project: number | undefined): string | undefined {
  const { data: storage } = useRead(api.storage.getMode);
  const [warning, setWarning] = useState<string>();
  const shared = storage?.isShared;

  useEffect(() => {
    if (!shared || !project) return;
    let left = false;
    const beat = () =>
      keepLock(project).then(
        text => {
          if (!left) setWarning(text);
        },
        error => console.error('[lock] the project could not be locked:', error),
      );
    const release = () => void api.projectLock.release(project).catch(() => {});
    beat();
    const timer = setInterval(beat, HEARTBEAT_MS);
    window.addEventListener('pagehide', release);
    return () => {
      left = true;
      clearInterval(timer);
      window.removeEventListener('pagehide', release);
      setWarning(undefined);
      release();
    };
  }, [project, shared]);

  return warning;
}
