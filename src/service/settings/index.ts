import type { HandlerTable } from '../core/dispatcher.ts';
import { assertSafePath } from '../files/paths.ts';
import { apiKeys } from './api-keys.ts';
import { readSettings, saveSettings, setting } from './store.ts';
import { webhooks } from './webhooks.ts';

/** Every path under the root folder is allowed, so the folder must pass the path guard here too. */
function saveGuardedSettings(settings: Record<string, unknown>): { ok: true } {
  const root = settings['root_folder'];
  if (root && root !== setting('root_folder')) assertSafePath(root);
  return saveSettings(settings);
}

export const settingsHandlers: HandlerTable[] = [{ getSettings: readSettings, saveSettings: saveGuardedSettings }, apiKeys, webhooks];
