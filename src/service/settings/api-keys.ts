import { createHash, randomBytes } from 'node:crypto';
import type { Handlers } from '../../contract/operation.ts';
import type { settings } from '../../contract/settings.ts';
import { rows, run } from '../core/database.ts';
import { insertRow } from '../core/writer.ts';

/** Only the digest of a key is kept: the key itself leaves the service once, to the screen that made it. */
export const apiKeys: Handlers<typeof settings, 'getApiKeys' | 'createApiKey' | 'revokeApiKey'> = {
  getApiKeys: () => rows('select id, label, scopes, last_used, created_at, revoked from api_keys order by created_at desc'),
  createApiKey({ label, scopes }) {
    const raw = randomBytes(32).toString('base64url');
    const { id } = insertRow('api_keys', { label, key_hash: createHash('sha256').update(raw).digest('hex'), scopes: scopes || '' });
    return { id, raw, label, scopes };
  },
  revokeApiKey(id) {
    run('update api_keys set revoked = 1 where id = ?', id);
    return { id };
  },
};
