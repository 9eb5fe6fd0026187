import { readFileSync } from 'node:fs';
import { join, resolve } from 'node:path';
import type { Handlers } from '../../contract/operation.ts';
import type { windows } from '../../contract/windows.ts';
import { desktop } from '../../service/core/desktop.ts';
import { errorText } from '../../service/core/errors.ts';
import { mayCloseAll, quitAsAgreed } from '../closing.ts';
import { version } from '../diagnostics.ts';
import { leaveStartToInstaller } from '../quit.ts';
import { createFeedUpdater } from './updater.ts';

const FIRST_CHECK = 20_000;
const CHECK_INTERVAL_MS = 6 * 3_600_000;
const QUIT_DELAY_MS = 300;

interface Release {
  feedUrl: string;
  publicKey: string;
}

/** The update feed and its signing key. Only an installer writes this file, so a source checkout never updates itself. */
function release(): Release | undefined {
  try {
    return JSON.parse(readFileSync(join(desktop().folders.resources, 'release.json'), 'utf8'));
  } catch {
    return undefined;
  }
}

const updatesEnabled = () => process.env.DISABLE_AUTO_UPDATE !== '1' && release() !== undefined;

const programFolder = () => resolve(desktop().folders.resources);

let feedUpdater: ReturnType<typeof createFeedUpdater> | undefined;
let isLaunched = false;

function getFeedUpdater() {
  feedUpdater ??= createFeedUpdater({
    feedUrl: release()?.feedUrl ?? '',
    currentVersion: version(),
    publicKeyB64: release()?.publicKey ?? '',
    send: (channel, payload) => desktop().mainWindow()?.notify(channel, payload),
    log: text => console.info(text),
  });
  return feedUpdater;
}

async function startInstaller(): Promise<void> {
  await getFeedUpdater().install(programFolder());
  leaveStartToInstaller();
}

/** Installs a downloaded update when the program quits. */
export async function installPendingUpdateOnQuit(): Promise<void> {
  if (isLaunched || !updatesEnabled() || !feedUpdater?.downloaded) return;
  isLaunched = true;
  try {
    await startInstaller();
    console.info('[updater] installing on quit');
  } catch (error) {
    console.warn(`[updater] install on quit skipped: ${errorText(error)}`);
  }
}

export function keepUpdated(): void {
  if (!updatesEnabled()) return;
  const check = () => void getFeedUpdater().check();
  setTimeout(check, FIRST_CHECK).unref();
  setInterval(check, CHECK_INTERVAL_MS).unref();
}

export const updateOperations: Handlers<typeof windows, 'checkForUpdate' | 'downloadUpdate' | 'installUpdate'> = {
  checkForUpdate() {
    if (!updatesEnabled()) return { ok: false, reason: 'updates are off in this build' };
    void getFeedUpdater().check();
    return { ok: true };
  },

  async downloadUpdate() {
    if (!updatesEnabled()) return { ok: false };
    try {
      await getFeedUpdater().download();
      return { ok: true };
    } catch (error) {
      return { ok: false, reason: errorText(error) };
    }
  },

  async installUpdate() {
    // The installer does not wait for a window that stays open.
    if (!(await mayCloseAll(desktop()))) return { ok: false, reason: 'cancelled' };
    isLaunched = true;
    try {
      await startInstaller();
      setTimeout(() => quitAsAgreed(desktop()), QUIT_DELAY_MS);
      return { ok: true };
    } catch (error) {
      return { ok: false, reason: errorText(error) };
    }
  },
};
