import { createHash, randomBytes } from 'node:crypto';
import { once } from 'node:events';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import type { Refusal } from '../../../contract/operation.ts';
import { DISPLAY_NAME } from '../../../data/product.ts';
import { desktop } from '../../core/desktop.ts';
import { errorText } from '../../core/errors.ts';
import { secretSetting, setting } from '../../settings/store.ts';
import { fetchReply, requestTo } from '../../web-services/services.ts';
import { currentTokens, saveTokens } from './tokens.ts';

const SCOPES = 'https://www.googleapis.com/auth/gmail.modify https://www.googleapis.com/auth/userinfo.email openid';
const SIGN_IN_TIMEOUT_MS = 300_000;
/** An access token this close to its expiry is refreshed first. */
const EXPIRY_MARGIN_MS = 60_000;
const DEFAULT_LIFETIME_SECONDS = 3500;
const NO_REFRESH_TOKEN =
  'No refresh token returned — remove the app under your Google Account → Security → Third-party access, then reconnect.';

// The last source of each is compiled in by the build.
export const clientId = () => process.env.GOOGLE_CLIENT_ID || setting('gmail_client_id') || process.env.TESSALINE_GOOGLE_CLIENT_ID || '';
const clientSecret = () =>
  process.env.GOOGLE_CLIENT_SECRET || secretSetting('gmail_client_secret') || process.env.TESSALINE_GOOGLE_CLIENT_SECRET || '';

interface TokenReply {
  access_token: string;
  refresh_token?: string;
  expires_in?: number;
}

const accessOf = ({ access_token, expires_in }: TokenReply) => ({
  access_token,
  expiry: Date.now() + (expires_in || DEFAULT_LIFETIME_SECONDS) * 1000,
});

function requestTokens(grant: Record<string, string>): Promise<Response> {
  const body = new URLSearchParams({ client_id: clientId(), ...grant });
  if (clientSecret()) body.set('client_secret', clientSecret());
  const headers = { 'content-type': 'application/x-www-form-urlencoded' };
  return fetchReply(requestTo('googleTokens', '/token'), { method: 'POST', headers, body });
}

const resultPage = (text: string) =>
  `<!doctype html><title>${DISPLAY_NAME}</title><body style="margin-top:20vh;font-family:sans-serif;text-align:center"><h2>${DISPLAY_NAME}</h2><p>${text}</p>`;

/** Sends the user to the consent page and waits on loopback (RFC 8252) for the browser to come back with a code. */
async function authorizationCode(verifier: string): Promise<{ code: string; redirect_uri: string }> {
  const state = randomBytes(16).toString('base64url');
  const listener = createServer();
  await once(listener.listen(0, '127.0.0.1'), 'listening');
  const redirect_uri = `http://127.0.0.1:${(listener.address() as AddressInfo).port}`;
  const query = new URLSearchParams({
    client_id: clientId(),
    redirect_uri,
    response_type: 'code',
    scope: SCOPES,
    code_challenge: createHash('sha256').update(verifier).digest('base64url'),
    code_challenge_method: 'S256',
    access_type: 'offline',
    // A refresh token is only issued with a fresh consent.
    prompt: 'consent',
    state,
  });
  let timeout: NodeJS.Timeout | undefined;
  try {
    return await new Promise((resolve, reject) => {
      timeout = setTimeout(() => reject(new Error('Sign-in timed out')), SIGN_IN_TIMEOUT_MS);
      listener.on('request', (request, response) => {
        const answer = new URLSearchParams(request.url?.split('?')[1]);
        const code = !answer.has('error') && answer.get('state') === state && answer.get('code');
        response.writeHead(code ? 200 : 400, { 'content-type': 'text/html; charset=utf-8', connection: 'close' });
        response.end(resultPage(`${code ? 'Gmail connected.' : 'Gmail was not connected.'} You can close this tab and return to the app.`));
        if (code) resolve({ code, redirect_uri });
        else reject(new Error(answer.get('error') || 'Invalid OAuth response'));
      });
      desktop()
        .openAddress(`${requestTo('googleSignIn', '/o/oauth2/v2/auth')}?${query}`)
        .catch(reject);
    });
  } finally {
    clearTimeout(timeout);
    listener.close();
  }
}

async function signedInAddress(accessToken: string): Promise<string | null> {
  try {
    const reply = await fetchReply(requestTo('googleUsers', '/oauth2/v2/userinfo'), {
      headers: { authorization: `Bearer ${accessToken}` },
    });
    return ((await reply.json()) as { email?: string }).email ?? null;
  } catch {
    return null;
  }
}

/** The sign-in: OAuth 2.0 with an authorization code and PKCE. */
export async function connect(): Promise<{ ok: true; email: string | null } | Refusal> {
  if (!clientId()) return { ok: false, error: 'GMAIL_NOT_CONFIGURED' };
  try {
    const code_verifier = randomBytes(32).toString('base64url');
    const reply = await requestTokens({ ...(await authorizationCode(code_verifier)), code_verifier, grant_type: 'authorization_code' });
    if (!reply.ok) throw new Error(`Token exchange failed (${reply.status}): ${(await reply.text().catch(() => '')).slice(0, 160)}`);
    const granted = (await reply.json()) as TokenReply;
    const email = await signedInAddress(granted.access_token);
    const held = currentTokens();
    // Another account's refresh token would read and send that account's mail under this address.
    const refresh_token = granted.refresh_token || (email && held?.email === email ? held.refresh_token : null);
    if (!refresh_token) throw new Error(NO_REFRESH_TOKEN);
    saveTokens({ ...accessOf(granted), refresh_token, email });
    return { ok: true, email };
  } catch (error) {
    return { ok: false, error: errorText(error).slice(0, 240) };
  }
}

export async function accessToken(): Promise<string> {
  const tokens = currentTokens();
  if (!tokens?.refresh_token) throw new Error('NOT_CONNECTED');
  if (tokens.access_token && Date.now() < tokens.expiry - EXPIRY_MARGIN_MS) return tokens.access_token;
  const reply = await requestTokens({ refresh_token: tokens.refresh_token, grant_type: 'refresh_token' });
  if (!reply.ok) throw new Error(`Token refresh failed (${reply.status})`);
  const access = accessOf((await reply.json()) as TokenReply);
  // The account may have been disconnected or replaced meanwhile.
  if (currentTokens()?.refresh_token === tokens.refresh_token) saveTokens({ ...tokens, ...access });
  return access.access_token;
}
