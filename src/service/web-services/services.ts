import { errorText } from '../core/errors.ts';

/** The services on the Internet that the program asks. */
const addresses = {
  forecast: 'https://api.open-meteo.com',
  cities: 'https://geocoding-api.open-meteo.com',
  streets: 'https://nominatim.openstreetmap.org',
  // IP geolocation services, in fallback order. The first offers no HTTPS without a key.
  position: 'http://ip-api.com',
  position2: 'https://ipwho.is',
  position3: 'https://ipapi.co',
  googleSignIn: 'https://accounts.google.com',
  googleTokens: 'https://oauth2.googleapis.com',
  googleUsers: 'https://www.googleapis.com',
  gmail: 'https://gmail.googleapis.com',
};

export type OutsideService = keyof typeof addresses;

const TIMEOUT_MS = 10_000;

/** Builds a request URL. Development and tests redirect all services to one stand-in server. */
export function requestTo(service: OutsideService, path: string, query: Record<string, string | number> = {}): string {
  const standIn = process.env.NODE_ENV === 'production' ? undefined : process.env.TESSALINE_OUTSIDE_URL;
  const parameters = Object.entries(query).map(([name, value]) => `${name}=${encodeURIComponent(value)}`);
  return `${standIn ? `${standIn}/${service}` : addresses[service]}${path}${parameters.length > 0 ? `?${parameters.join('&')}` : ''}`;
}

/** `fetch` with a time limit and a failure that names its reason. */
export async function fetchReply(request: string, init: RequestInit, timeLimit = TIMEOUT_MS): Promise<Response> {
  try {
    return await fetch(request, { ...init, signal: AbortSignal.timeout(timeLimit) });
  } catch (error) {
    // "fetch failed" says nothing; the cause shows that the computer is offline.
    const cause = (error as Error).cause as NodeJS.ErrnoException | undefined;
    throw new Error(cause?.message || cause?.code || errorText(error));
  }
}

/** Fetches and parses a response. On an error status it throws the message that `refused` returns. */
export async function fetchJson(
  request: string,
  userAgent: string,
  refused = (status: number) => `${request} → ${status}`,
): Promise<unknown> {
  const reply = await fetchReply(request, { headers: { 'user-agent': userAgent } });
  if (!reply.ok) throw new Error(refused(reply.status));
  return reply.json();
}
