import { hostedBackend } from '../../data/hosted-backend.ts';

/** Names the caller's company. */
const COMPANY_QUERY = '/rest/v1/rpc/current_organization';
const MIN_TOKEN_LENGTH = 20;
const TIMEOUT_MS = 15_000;

export interface CloudUser {
  email?: string;
  user_metadata?: { full_name?: string; name?: string; first_name?: string; last_name?: string };
}

/** Fixed per release, so that a window cannot have its token verified by a server of its choice. Can be overridden in development. */
export function hostedBackendInUse(): { address: string; publicKey: string } {
  const { TESSALINE_ID_URL: address, TESSALINE_ID_KEY: publicKey } = process.env;
  return process.env.NODE_ENV !== 'production' && address && publicKey ? { address, publicKey } : hostedBackend;
}

/** The response body; undefined if the request fails or is refused. */
async function requestBackend(path: string, accessToken: unknown, body?: string): Promise<unknown> {
  const { address, publicKey } = hostedBackendInUse();
  if (!publicKey || typeof accessToken !== 'string' || accessToken.length < MIN_TOKEN_LENGTH) return undefined;
  try {
    const answer = await fetch(new URL(path, address), {
      method: body === undefined ? 'GET' : 'POST',
      headers: {
        apikey: publicKey,
        authorization: `Bearer ${accessToken}`,
        ...(body !== undefined && { 'content-type': 'application/json' }),
      },
      body,
      signal: AbortSignal.timeout(TIMEOUT_MS),
    });
    return answer.ok ? await answer.json() : undefined;
  } catch {
    return undefined;
  }
}

/** The token's user, if the session is valid and belongs to this e-mail address. */
export async function cloudUser(accessToken: unknown, email: string): Promise<CloudUser | undefined> {
  const user = (await requestBackend('/auth/v1/user', accessToken)) as CloudUser | null | undefined;
  const confirmed = typeof user?.email === 'string' ? user.email.trim().toLowerCase() : '';
  return confirmed && confirmed === email.toLowerCase() ? user! : undefined;
}

/** The company that the caller belongs to: null when there is none, undefined when the backend did not say. */
export async function companyOf(accessToken: string): Promise<string | null | undefined> {
  const answer = await requestBackend(COMPANY_QUERY, accessToken, '{}');
  if (answer === undefined) return undefined;
  const company = (Array.isArray(answer) ? answer[0] : answer) as { org_id?: unknown } | null | undefined;
  return company?.org_id ? String(company.org_id) : null;
}

export async function ownsCompany(accessToken: string, company: string, email: string): Promise<boolean> {
  const query = `select=id&id=eq.${encodeURIComponent(company)}&owner_email=eq.${encodeURIComponent(email)}&limit=1`;
  const found = await requestBackend(`/rest/v1/organizations?${query}`, accessToken);
  return Array.isArray(found) && found.length > 0;
}
