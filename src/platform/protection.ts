import { createCipheriv, createDecipheriv, randomBytes } from 'node:crypto';
import { existsSync, readFileSync, writeFileSync } from 'node:fs';
import { createRequire } from 'node:module';
import { join } from 'node:path';
import type { Desktop } from './desktop.ts';

const MARK = 'enc:v1:';
const SERVICE = 'Tessaline';

type Keychain = new (service: string, account: string) => { getPassword(): string | null; setPassword(value: string): void };

/** Written to the key file when the key is in the system's keychain. */
const IN_KEYCHAIN = 'keychain';

/**
 * Encrypts secrets for this user on this computer. The key is kept in the system's keychain or, if there is none at the first start,
 * in a file that only the user can read. The choice is permanent: a keychain may be unavailable only temporarily, and a new key
 * would make the existing secrets unreadable.
 */
export function protectedStorage(userData: string, useKeychain: boolean): Desktop['protect'] {
  const file = join(userData, 'protection.key');
  let known: Buffer | undefined;

  const fromKeychain = () => {
    if (!useKeychain) return undefined;
    try {
      const { Entry } = createRequire(import.meta.url)('@napi-rs/keyring') as { Entry: Keychain };
      const entry = new Entry(SERVICE, userData);
      const stored = entry.getPassword();
      if (stored) return Buffer.from(stored, 'base64');
      const newKey = randomBytes(32);
      entry.setPassword(newKey.toString('base64'));
      return entry.getPassword() === newKey.toString('base64') ? newKey : undefined;
    } catch {
      return undefined;
    }
  };
  const keep = (text: string) => writeFileSync(file, text, { mode: 0o600 });
  const find = (): Buffer => {
    const kept = existsSync(file) ? readFileSync(file, 'utf8').trim() : undefined;
    if (kept && kept !== IN_KEYCHAIN) return Buffer.from(kept, 'base64');
    const found = fromKeychain();
    if (found) {
      if (!kept) keep(IN_KEYCHAIN);
      return found;
    }
    if (kept) throw new Error('The keychain of this computer does not answer');
    const newKey = randomBytes(32);
    keep(newKey.toString('base64'));
    return newKey;
  };
  const key = () => {
    known ??= find();
    return known;
  };

  return {
    available() {
      try {
        return key().length === 32;
      } catch {
        return false;
      }
    },
    wrap(secret) {
      const start = randomBytes(12);
      const cipher = createCipheriv('aes-256-gcm', key(), start);
      const body = Buffer.concat([cipher.update(secret, 'utf8'), cipher.final()]);
      return MARK + Buffer.concat([start, cipher.getAuthTag(), body]).toString('base64');
    },
    unwrap(wrapped) {
      if (!wrapped.startsWith(MARK)) throw new Error('This secret is not a protected one');
      const bytes = Buffer.from(wrapped.slice(MARK.length), 'base64');
      const decipher = createDecipheriv('aes-256-gcm', key(), bytes.subarray(0, 12), { authTagLength: 16 });
      decipher.setAuthTag(bytes.subarray(12, 28));
      return Buffer.concat([decipher.update(bytes.subarray(28)), decipher.final()]).toString('utf8');
    },
  };
}
