import { useEffect, useState } from 'react';
import { api } from '../../api.ts';
import { useRead } from '../../kit/data/read.ts';

const BEAT = 60_000;

/** Takes the project's lock, or keeps it. Answers who else holds it. */
async function keepLock(project: number): Promise<string | undefined> {
  // After a reload the lock may still be ours; then only the heartbeat succeeds.
  const kept = await api.projectLock.heartbeat(project);
  if (kept.ok) return undefined;
  const acquired = await api.projectLock.acquire(project);
  if (acquired.ok || !('lock' in acquired) || !acquired.lock) return undefined;
  return `${acquired.lock.lockedBy} on ${acquired.lock.machine} is working on this project`;
}

/**
 * Where several computers share the data folder, marks the project as being worked on here.
 * Answers a warning while another computer works on it; the work goes on all the same.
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
    const timer = setInterval(beat, BEAT);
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
