/** The maker's web service. It is optional: without an address the application works offline. */

declare global {
  var __TESSALINE_CLOUD_URL__: string | undefined;
  var __TESSALINE_CLOUD_MODE__: 'cloud' | 'offline' | undefined;
}

const BUILT_IN = 'https://api.tessaline.example';
const TIMEOUT_MS = 15_000;

export const cloudMode = (): 'cloud' | 'offline' => globalThis.__TESSALINE_CLOUD_MODE__ ?? 'offline';
/** The configured address, or an empty text. */
export const cloudAddress = (): string => globalThis.__TESSALINE_CLOUD_URL__ ?? '';
const cloudApiBase = (): string => cloudAddress() || BUILT_IN;

/** The service could not be reached. */
export class NetworkError extends Error {
  override name = 'NetworkError';
}

/** The service answered with a refusal. */
export class ApiError extends Error {
  override name = 'ApiError';
  readonly status: number;
  readonly code: string;
  readonly body: unknown;
  constructor(status: number, code: string, body: unknown) {
    super(`${status} ${code}`);
    this.status = status;
    this.code = code;
    this.body = body;
  }

  /** The text that the service itself gave; empty when it only sent a status. */
  get reason(): string {
    const { error } = Object(this.body);
    return typeof error === 'string' ? error : '';
  }
}

/** A text or number in an answer, which nothing has checked; empty for anything else. */
export const cloudText = (value: unknown): string => (typeof value === 'string' || typeof value === 'number' ? String(value) : '');

/** What to show of a failed request: the service's own code for a refusal, else why it could not be reached. */
export function cloudErrorText(error: unknown): string {
  if (error instanceof ApiError) return typeof error.code === 'string' ? error.code : '';
  return error instanceof Error ? error.message : '';
}

interface CloudRequest {
  method?: 'GET' | 'POST' | 'PATCH' | 'PUT' | 'DELETE';
  body?: unknown;
  accessToken?: string | null;
  signal?: AbortSignal;
}

/** Sends a request and returns its JSON body, or null if there is none. */
export async function cloud<T = unknown>(path: string, { method = 'GET', body, accessToken, signal }: CloudRequest = {}): Promise<T> {
  const limit = AbortSignal.timeout(TIMEOUT_MS);
  const headers: Record<string, string> = { 'content-type': 'application/json' };
  if (accessToken) headers['authorization'] = `Bearer ${accessToken}`;
  let answer: Response;
  try {
    answer = await fetch(cloudApiBase() + path, {
      method,
      headers,
      body: body === undefined ? undefined : JSON.stringify(body),
      signal: signal ? AbortSignal.any([signal, limit]) : limit,
    });
  } catch (error) {
    throw new NetworkError(limit.aborted ? `Timed out after ${TIMEOUT_MS}ms` : (error as Error).message);
  }
  const isJson = answer.headers.get('content-type')?.includes('application/json');
  const parsed = isJson ? await answer.json().catch(() => null) : null;
  if (!answer.ok) throw new ApiError(answer.status, parsed?.error || answer.statusText, parsed);
  return parsed as T;
}

/** Fetches a file, such as a photo. */
export async function cloudFile(path: string, accessToken: string, signal: AbortSignal): Promise<Blob> {
  const answer = await fetch(cloudApiBase() + path, {
    headers: { authorization: `Bearer ${accessToken}` },
    signal: AbortSignal.any([signal, AbortSignal.timeout(TIMEOUT_MS)]),
  });
  if (!answer.ok) throw new ApiError(answer.status, answer.statusText, null);
  return answer.blob();
}

type Token = string | null;
const get = <T>(path: string, accessToken: Token) => cloud<T>(path, { accessToken });
const post = <T>(path: string, body: unknown, accessToken?: Token) => cloud<T>(path, { method: 'POST', body, accessToken });
const patch = (path: string, body: unknown, accessToken: Token) => cloud(path, { method: 'PATCH', body, accessToken });

export interface TokenPair {
  accessToken: string;
  refreshToken: string;
}

/** The signed-in cloud user, their company and their module permissions. */
export interface CloudAccount {
  user: { id: string; email: string; role?: string; [more: string]: unknown };
  org?: { name?: string; [more: string]: unknown } | null;
  permissions?: Record<string, boolean> | null;
}

/** Somebody of the company's cloud team, or an invitation that nobody has taken up yet. */
export interface TeamMember {
  id: string;
  email: string;
  full_name?: string | null;
  role: string;
  is_active: boolean | 0 | 1;
  accepted_at?: string | null;
  last_login_at?: string | null;
  /** Per-module overrides of the role. */
  permissions_json?: Record<string, boolean> | null;
}

export interface MemberActivity {
  userId: string;
  fullName?: string | null;
  email?: string | null;
  lastLoginAt?: string | null;
  lastActivityAt?: string | null;
  totalEvents?: number;
  modulesUsed?: number;
  modulesList?: string[];
}

export const authApi = {
  signup: ({
    email,
    password,
    fullName,
    orgName,
    country = 'CA',
  }: Record<'email' | 'password' | 'fullName' | 'orgName', string> & { country?: string }) =>
    post<TokenPair & CloudAccount>('/v1/auth/signup', { email, password, fullName, orgName, country }),
  login: ({ email, password }: { email: string; password: string }) =>
    post<TokenPair & CloudAccount>('/v1/auth/login', { email, password }),
  refresh: (refreshToken: string) => post<TokenPair>('/v1/auth/refresh', { refreshToken }),
  logout: (refreshToken: string) => post('/v1/auth/logout', { refreshToken }),
};

export const usersApi = {
  me: (token: Token) => get<CloudAccount>('/v1/users/me', token),
  list: (token: Token) => get<{ users?: TeamMember[] }>('/v1/users', token),
  invite: (token: Token, { email, role, permissions }: { email: string; role: string; permissions?: unknown }) =>
    post<{ acceptUrl?: string } | null>('/v1/users/invite', { email, role, permissions }, token),
  update: (token: Token, user: string, changes: Record<string, unknown>) => patch(`/v1/users/${encodeURIComponent(user)}`, changes, token),
  modules: (token: Token) => get<{ modules?: string[] }>('/v1/users/modules', token),
  activityReport: (token: Token, { days = 30 }: { days?: number } = {}) =>
    get<{ users?: MemberActivity[] }>(`/v1/analytics/activity?days=${days}`, token),

  // No screen calls these.
  syncCustomRoles: (token: Token, roles: unknown[]) => post('/v1/org/custom-roles', { roles }, token),
  getOrgCustomRoles: (token: Token) => get('/v1/org/custom-roles', token),
  updateSecuritySettings: (token: Token, settings: Record<string, unknown>) => patch('/v1/org/security', settings, token),
  getSecuritySettings: (token: Token) => get('/v1/org/security', token),
};

export const cloudProjectsClient = {
  pushMany: (token: Token, projects: object[]) => post<{ count?: unknown } | null>('/v1/projects/push-many', { projects }, token),
};

interface EventsWanted {
  limit?: number;
  offset?: number;
  eventType?: string;
  from?: string;
  to?: string;
}

export const complianceApi = {
  getSecurityEvents: (token: Token, { limit = 200, offset = 0, ...only }: EventsWanted = {}) => {
    const query = new URLSearchParams({ limit: String(limit), offset: String(offset) });
    for (const name of ['eventType', 'from', 'to'] as const) if (only[name]) query.set(name, only[name]);
    return get(`/v1/compliance/security-events?${query}`, token);
  },

  // No screen calls these.
  requestExport: (token: Token, exportType = 'all') => post('/v1/compliance/export-request', { exportType }, token),
  getSecuritySummary: (token: Token) => get('/v1/compliance/security-summary', token),
};
