import { RefreshCw, X } from 'lucide-react';
import { useEffect, useRef, useState } from 'react';
import { api } from '../../api.ts';
import { Banner } from '../../kit/controls/cards.tsx';
import { outcomeOf } from '../../kit/data/outcome.ts';
import { ActionButton } from '../../kit/dialogs/act.tsx';
import { cloudMode } from '../session/cloud.ts';

const WHILE_UP = 60_000;
const WHILE_DOWN = 30_000;

const isReachable = (): Promise<boolean> =>
  api.checkCloudHealth().then(
    answer => outcomeOf(answer).ok,
    () => false,
  );

/** Warns while the maker's service cannot be reached. Dismissed, it stays away until the next outage. */
export function CloudHealthBanner() {
  const [state, setState] = useState<'up' | 'down' | 'dismissed'>('up');
  const retry = useRef<() => Promise<void>>(undefined);

  useEffect(() => {
    if (cloudMode() === 'offline') return;
    let timer: ReturnType<typeof setTimeout>;
    let stopped = false;
    const check = async () => {
      const reachable = await isReachable();
      if (stopped) return;
      setState(current => (reachable ? 'up' : current === 'up' ? 'down' : current));
      clearTimeout(timer);
      timer = setTimeout(check, reachable ? WHILE_UP : WHILE_DOWN);
    };
    retry.current = check;
    void check();
    return () => {
      stopped = true;
      clearTimeout(timer);
    };
  }, []);

  if (state !== 'down') return null;
  return (
    <Banner tone="yellow" role="status">
      <span className="cut">Cloud server unreachable — cloud features unavailable. Working in offline mode.</span>
      <ActionButton label="Retry" tone="quiet" icon={<RefreshCw />} hint="Re-check connection" run={() => retry.current?.()} />
      <ActionButton iconOnly label="Dismiss" icon={<X />} run={() => setState('dismissed')} />
    </Banner>
  );
}
