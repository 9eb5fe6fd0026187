import { Fragment, type ReactNode, useEffect, useSyncExternalStore } from 'react';

interface Dialog {
  number: number;
  draw: () => ReactNode;
  end: () => void;
}

let open: readonly Dialog[] = [];
let count = 0;
let hosts = 0;
const listeners = new Set<() => void>();

function change(next: readonly Dialog[]): void {
  open = next;
  for (const tell of [...listeners]) tell();
}

/**
 * Shows a dialog from a step of work and waits for what it answers: `await showDialog(close => <Choose onPick={close} />)`.
 * Closed without an answer, or where nothing can show it, it answers undefined.
 */
export function showDialog<Answer>(draw: (close: (answer?: Answer) => void) => ReactNode): Promise<Answer | undefined> {
  if (hosts === 0) return Promise.resolve(undefined);
  return new Promise(resolve => {
    const number = ++count;
    const close = (answer?: Answer) => {
      change(open.filter(one => one.number !== number));
      resolve(answer);
    };
    change([...open, { number, draw: () => draw(close), end: close }]);
  });
}

/** Holds the dialogs that steps of work show; the window has one. */
export function DialogHost() {
  const shown = useSyncExternalStore(
    tell => {
      listeners.add(tell);
      return () => void listeners.delete(tell);
    },
    () => open,
  );
  useEffect(() => {
    hosts++;
    return () => {
      hosts--;
      for (const { end } of open) end();
    };
  }, []);
  return shown.map(({ number, draw }) => <Fragment key={number}>{draw()}</Fragment>);
}
