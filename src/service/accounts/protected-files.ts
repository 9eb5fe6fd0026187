import { existsSync, readFileSync, rmSync } from 'node:fs';
import { join } from 'node:path';
import type { auth, localAuth } from '../../contract/accounts.ts';
import type { Handlers } from '../../contract/operation.ts';
import { atomicWriteSync } from '../core/atomic-write.ts';
import { desktop } from '../core/desktop.ts';

/** Files encrypted for this user on this computer, kept out of the browser's storage. */
export const TOKENS_FILE = 'auth-tokens.enc';
export const REMEMBER_LOGIN_FILE = 'remembered-login.bin';
const MAX_TOKENS_SIZE = 65_536;

const pathOf = (name: string) => join(desktop().folders.userData, name);

const store = (name: string, text: string) => atomicWriteSync(pathOf(name), desktop().protect.wrap(text), { mode: 0o600 });
const read = (name: string): unknown => JSON.parse(desktop().protect.unwrap(readFileSync(pathOf(name), 'utf8')));

function remove(name: string): { ok: true } {
  try {
    rmSync(pathOf(name), { force: true });
  } catch {
    // It is encrypted, so leaving it behind exposes nothing.
  }
  return { ok: true };
}

export const cloudTokens: Handlers<typeof auth> = {
  readTokens() {
    if (!desktop().protect.available() || !existsSync(pathOf(TOKENS_FILE))) return null;
    try {
      return read(TOKENS_FILE) as Record<string, unknown>;
    } catch {
      remove(TOKENS_FILE);
      return null;
    }
  },
  writeTokens(tokens) {
    if (!desktop().protect.available()) return { error: 'encryption_unavailable' };
    if (!tokens || typeof tokens !== 'object' || Array.isArray(tokens)) return { error: 'invalid_tokens' };
    const text = JSON.stringify(tokens);
    if (text.length > MAX_TOKENS_SIZE) return { error: 'tokens_too_large' };
    store(TOKENS_FILE, text);
    return { ok: true };
  },
  clearTokens: () => remove(TOKENS_FILE),
};

interface Login {
  username: string;
  password: string;
}

function storedLogin(): Login | null {
  try {
    const login = read(REMEMBER_LOGIN_FILE) as Login;
    return login.username ? login : null;
  } catch {
    return null;
  }
}

/** Updates the remembered login after a password change. */
export function renewRememberedLogin(names: (string | null)[], password: string): void {
  const login = storedLogin();
  const name = login?.username.toLowerCase();
  if (!name || !names.some(candidate => candidate?.toLowerCase() === name)) return;
  try {
    store(REMEMBER_LOGIN_FILE, JSON.stringify({ ...login, password }));
  } catch {
    remove(REMEMBER_LOGIN_FILE);
  }
}

export const rememberedLogin: Handlers<typeof localAuth, 'saveCredentials' | 'getCredentials' | 'clearCredentials'> = {
  saveCredentials(credentials) {
    if (!desktop().protect.available()) return { error: 'encryption_unavailable' };
    if (!credentials?.username) return { error: 'invalid_credentials' };
    const { username, password } = credentials;
    store(REMEMBER_LOGIN_FILE, JSON.stringify({ username: String(username), password: String(password ?? '') }));
    return { ok: true };
  },
  getCredentials: () => ({ ok: true, creds: storedLogin() }),
  clearCredentials: () => remove(REMEMBER_LOGIN_FILE),
};
