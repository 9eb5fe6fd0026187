import { create } from 'zustand';
import type { UpdateInfo } from '../../../../contract/notices.ts';
import { api } from '../../../api.ts';
import { stored } from '../../../kit/data/stored.ts';

export interface Release extends Omit<UpdateInfo, 'releaseNotes'> {
  releaseNotes: unknown;
}

export interface UpdateState {
  /** None: nothing is shown. */
  phase?: 'available' | 'downloading' | 'ready';
  release?: Release;
  percent: number;
  /** Bytes per second. */
  speed: number;
}

export const useUpdate = create<UpdateState>(() => ({ percent: 0, speed: 0 }));

const SNOOZE_TIME = 86_400_000;
/** A feed that is missing says nothing about the download that is shown. */
const MISSING_FEED = /REPLACE_WITH_GH|releases\.atom|404|not.*found/is;

const snoozeKey = (version: string) => `update_snooze_${version}`;
const isSnoozed = (version: string) => Number(stored.get(snoozeKey(version), 0)) > Date.now();

export const hideUpdate = (): void => useUpdate.setState({ phase: undefined });

export function remindLater(): void {
  const version = useUpdate.getState().release?.version;
  if (version) stored.set(snoozeKey(version), Date.now() + SNOOZE_TIME);
  hideUpdate();
}

/** The install dialog lies on top of everything, so no prompt opens while it is shown. */
export function installDialogClosed(): Promise<void> {
  return new Promise(resolve => {
    if (useUpdate.getState().phase !== 'ready') return resolve();
    const unsubscribe = useUpdate.subscribe(({ phase }) => {
      if (phase === 'ready') return;
      unsubscribe();
      resolve();
    });
  });
}

async function preview(): Promise<void> {
  const { previewReleaseNotes } = await import('./release-notes.ts');
  const release = { version: '1.1.0', releaseNotes: previewReleaseNotes, releaseDate: new Date().toISOString(), size: 49_283_072 };
  useUpdate.setState({ phase: 'ready', percent: 100, release });
}

/** Follows the updater's reports until the answered function is called. */
export function followUpdates(): () => void {
  window.addEventListener('preview-update-dialog', preview);
  const subscriptions = [
    () => window.removeEventListener('preview-update-dialog', preview),
    api.onUpdateAvailable(release => {
      if (!isSnoozed(release.version)) useUpdate.setState({ phase: 'available', percent: 0, speed: 0, release });
    }),
    api.onUpdateProgress(({ percent, bytesPerSecond }) =>
      useUpdate.setState(({ phase }) => ({
        phase: phase === 'available' ? 'downloading' : phase,
        percent: percent || 0,
        speed: bytesPerSecond || 0,
      })),
    ),
    api.onUpdateDownloaded(report => {
      if (isSnoozed(report.version)) return;
      const reported = Object.fromEntries(Object.entries(report).filter(([, value]) => value));
      useUpdate.setState(({ release }) => ({ phase: 'ready', percent: 100, release: { ...report, ...release, ...reported } }));
    }),
    api.onUpdateError(({ message }) => {
      if (!MISSING_FEED.test(message ?? '')) hideUpdate();
    }),
    api.onUpdateNotAvailable(hideUpdate),
  ];
  return () => {
    for (const unsubscribe of subscriptions) unsubscribe();
  };
}
