import { useEffect } from 'react';
import { appContext } from '../../kit/data/app-context.ts';
import { stored } from '../../kit/data/stored.ts';

const SEEN = 'hbk_session_seen';
const MINUTE = 60_000;
const CHECK_INTERVAL = 15_000;

/** Shared by all windows: an idle one must not keep the session of another alive. */
const sinceSeen = () => Date.now() - stored.get(SEEN, 0);

/**
 * Sends a keep-alive while the user is active, or the session would time out. If the company has set a timeout, an unattended window
 * also detects when it has passed.
 */
export function usePresence(signedIn: boolean, check: () => unknown): void {
  useEffect(() => {
    if (!signedIn) return;
    const reportActivity = () => {
      stored.set(SEEN, Date.now());
      check();
    };
    const used = () => {
      if (sinceSeen() > MINUTE) reportActivity();
    };
    const checkTimeout = () => {
      const allowed = Number(appContext().settings['session_timeout_minutes']) || 0;
      if (allowed > 0 && sinceSeen() > allowed * MINUTE + 2000) reportActivity();
    };
    stored.set(SEEN, Date.now());
    const timer = setInterval(checkTimeout, CHECK_INTERVAL);
    const inputs = ['pointerdown', 'keydown', 'wheel'] as const;
    for (const input of inputs) window.addEventListener(input, used, { capture: true, passive: true });
    return () => {
      clearInterval(timer);
      for (const input of inputs) window.removeEventListener(input, used, { capture: true });
    };
  }, [signedIn, check]);
}
