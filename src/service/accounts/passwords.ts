import { randomBytes, type ScryptOptions, scrypt, timingSafeEqual } from 'node:crypto';
import { promisify } from 'node:util';

/** One derivation takes about 50 ms, which slows guessing but not sign-in. It runs off the main thread. */
export const DEFAULT_PARAMS = { N: 16_384, r: 8, p: 1, keyLength: 64 };
const MAX_MEMORY = 64 * 1024 * 1024;
/** No look-alike characters, because these passwords are typed from paper. */
const TYPEABLE = 'ABCDEFGHJKLMNPQRSTUVWXYZabcdefghijkmnpqrstuvwxyz23456789!@#$%^&*';

const derive = promisify<string, Buffer, number, ScryptOptions, Buffer>(scrypt);

/** "scrypt:N=16384:r=8:p=1:salt:key". The hash includes its parameters, so that old passwords stay valid when they are raised. */
export async function hashPassword(plaintext: string, params: Partial<typeof DEFAULT_PARAMS> = {}): Promise<string> {
  if (typeof plaintext !== 'string' || !plaintext) throw new Error('hashPassword: password must be a non-empty string');
  const { N, r, p, keyLength } = { ...DEFAULT_PARAMS, ...params };
  const salt = randomBytes(16);
  const key = await derive(plaintext, salt, keyLength, { N, r, p, maxmem: MAX_MEMORY });
  return ['scrypt', `N=${N}`, `r=${r}`, `p=${p}`, salt.toString('hex'), key.toString('hex')].join(':');
}

export async function verifyPassword(plaintext: unknown, stored: unknown): Promise<boolean> {
  if (typeof plaintext !== 'string' || typeof stored !== 'string') return false;
  const [algorithm, ...fields] = stored.split(':');
  if (algorithm !== 'scrypt' || fields.length < 5) return false;
  const [N, r, p] = fields.slice(0, 3).map(field => Number(field.split('=')[1]));
  const [salt, expected] = fields.slice(3).map(field => Buffer.from(field, 'hex'));
  if (!salt?.length || !expected?.length) return false;
  try {
    return timingSafeEqual(await derive(plaintext, salt, expected.length, { N, r, p, maxmem: MAX_MEMORY }), expected);
  } catch {
    // Parameters that scrypt refuses.
    return false;
  }
}

export const generateTempPassword = (length = 12): string =>
  Array.from(randomBytes(length), byte => TYPEABLE[byte % TYPEABLE.length]).join('');

export const generateSessionToken = (): string => randomBytes(32).toString('base64url');
