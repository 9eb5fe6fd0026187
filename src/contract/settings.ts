import type { Row } from '../schema/tables.ts';
import { admin, type Id, open, read, records, type Saved, write } from './operation.ts';

export type Settings = Record<string, string>;

export const settings = {
  getSettings: open<() => Settings>(),
  saveSettings: write<(settings: Record<string, unknown>) => { ok: true }>(),

  getRootFolder: read<() => string>({ channel: 'app:get-root-folder' }),
  setRootFolder: write<(path: string) => { ok: true }>({ channel: 'app:set-root-folder' }),

  uploadLogo: write<(sourcePath: string) => string | { error: string }>({ channel: 'logo:upload' }),

  // No screen calls these.
  resetRootFolder: write<() => string>({ channel: 'app:reset-root-folder' }),
  removeLogo: write<() => { ok: true }>({ channel: 'logo:remove' }),
  getLogo: read<() => string | null>({ channel: 'logo:get' }),
  getApiKeys: read<() => Omit<Row<'api_keys'>, 'key_hash'>[]>(),
  /** `raw` is the key itself: it is shown once and never stored. */
  createApiKey: admin<(key: { label: string; scopes?: string }) => { id: Id; raw: string; label: string; scopes?: string }>(),
  revokeApiKey: admin<(id: Id) => { id: Id }>(),
  getWebhooks: read<() => Row<'webhook_subscriptions'>[]>(),
  saveWebhook: write<(webhook: Saved<'webhook_subscriptions'>) => { id: Id }>(),
  ...records('webhook_subscriptions', { remove: 'deleteWebhook' }),
};
