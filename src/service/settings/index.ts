import type { HandlerTable } from '../core/dispatcher.ts';
import { assertSafePath } from '../files/paths.ts';
import { apiKeys } from './api-keys.ts';
import { readSettings, saveSettings, setting } from './store.ts';
import { webhooks } from './webhooks.ts';

/** The root folder counts as allowed for every path, so it passes the path guard by this road too. */
function saveGuardedSettings(settings: Record<string, unknown>): { ok: true } {
  const root = settings['root_folder'];
  if (root && root !== setting('root_folder')) assertSafePath(root);
  return saveSettings(settings);
}

export const settingsHandlers: HandlerTable[] = [{ getSettings: readSettings, saveSettings: saveGuardedSettings }, apiKeys, webhooks];
