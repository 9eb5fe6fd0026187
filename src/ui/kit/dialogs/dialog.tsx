import { Fragment, type ReactNode, useContext, useEffect, useLayoutEffect, useState } from 'react';
import { create } from 'zustand';
import { ModuleVisible } from '../data/app-context.ts';

interface Host {
  shown: boolean;
}

interface Dialog {
  host: Host;
  number: number;
  draw: () => ReactNode;
  end: () => void;
}

const useDialogs = create<{ open: readonly Dialog[] }>(() => ({ open: [] }));
let count = 0;
const hosts: Host[] = [];

/**
 * Shows a dialog and awaits its result: `await showDialog(close => <Choose onPick={close} />)`. Resolves to undefined if it is
 * dismissed or no dialog host is mounted.
 */
export function showDialog<Answer>(draw: (close: (answer?: Answer) => void) => ReactNode): Promise<Answer | undefined> {
  const host = hosts.findLast(({ shown }) => shown);
  if (!host) return Promise.resolve(undefined);
  return new Promise(resolve => {
    const number = ++count;
    const close = (answer?: Answer) => {
      useDialogs.setState(({ open }) => ({ open: open.filter(dialog => dialog.number !== number) }));
      resolve(answer);
    };
    useDialogs.setState(({ open }) => ({ open: [...open, { host, number, draw: () => draw(close), end: close }] }));
  });
}

/**
 * Renders the dialogs opened with `showDialog`. Of several hosts the last visible one is used, so that a dialog gets the same React
 * context as the screens beside it.
 */
export function DialogHost() {
  const isShown = useContext(ModuleVisible);
  const [host] = useState<Host>(() => ({ shown: isShown }));
  const { open } = useDialogs();
  useLayoutEffect(() => {
    host.shown = isShown;
  }, [host, isShown]);
  useEffect(() => {
    hosts.push(host);
    return () => {
      hosts.splice(hosts.indexOf(host), 1);
      for (const dialog of useDialogs.getState().open) if (dialog.host === host) dialog.end();
    };
  }, [host]);
  const hosted = open.filter(dialog => dialog.host === host);
  return hosted.map(({ number, draw }) => <Fragment key={number}>{draw()}</Fragment>);
}
