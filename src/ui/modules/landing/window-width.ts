import { useSyncExternalStore } from 'react';

function subscribe(listener: () => void) {
  window.addEventListener('resize', listener);
  return () => window.removeEventListener('resize', listener);
}

/** Whether the window is at most this many pixels wide, as a media query of landing.css would say. */
export const useNarrowWindow = (maxWidth: number): boolean =>
  useSyncExternalStore(subscribe, () => window.matchMedia(`(max-width: ${maxWidth}px)`).matches);
