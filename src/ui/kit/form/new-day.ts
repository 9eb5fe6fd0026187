import { useContext, useEffect, useRef } from 'react';
import { appContext, ModuleVisible, useAppContext } from '../data/app-context.ts';
import { UnsavedHere } from '../dialogs/unsaved.ts';

const IDLE_MS = 30 * 60_000;
const LOOK_EVERY_MS = 15_000;
/** What may come first after the computer has slept, when no timer has run: it must already find the new day. */
const SIGNS_OF_LIFE = ['focus', 'pointerdown', 'keydown'];

/** Calls `look` now and whenever it may be another day. Returns what ends this. */
export function watchCalendar(look: () => void): () => void {
  look();
  const timer = setInterval(look, LOOK_EVERY_MS);
  for (const event of SIGNS_OF_LIFE) window.addEventListener(event, look, true);
  return () => {
    clearInterval(timer);
    for (const event of SIGNS_OF_LIFE) window.removeEventListener(event, look, true);
  };
}

/**
 * For a screen that proposes today's date and may stay open overnight: `renew` replaces a proposal that still stands. It is called when
 * the screen comes into view on a new day, or once nothing was typed for half an hour: whoever writes at midnight goes on in the day
 * that they began. While something here is unsaved, it waits.
 */
export function useNewDay(renew: (today: string, before: string) => void): void {
  const shown = useContext(ModuleVisible);
  const unsaved = useContext(UnsavedHere).at(-1);
  const latest = useRef(renew);
  latest.current = renew;
  const proposed = useRef(appContext().today);

  useEffect(() => {
    if (!shown) return;
    let lastInput = 0;
    const look = () => {
      const [{ today }, before] = [appContext(), proposed.current];
      if (today === before || unsaved?.size || Date.now() - lastInput < IDLE_MS) return;
      proposed.current = today;
      latest.current(today, before);
    };
    const typed = () => {
      lastInput = Date.now();
    };
    const ends = [watchCalendar(look), useAppContext.subscribe(look)];
    typed();
    window.addEventListener('input', typed, true);
    return () => {
      window.removeEventListener('input', typed, true);
      for (const end of ends) end();
    };
  }, [shown, unsaved]);
}
