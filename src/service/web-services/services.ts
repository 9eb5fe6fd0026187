import { errorText } from '../core/errors.ts';

/** Public services on the Internet that answer without a key. */
const addresses = {
  forecast: 'https://api.open-meteo.com',
  cities: 'https://geocoding-api.open-meteo.com',
  streets: 'https://nominatim.openstreetmap.org',
  // Where this computer's connection seems to be, each a stand-by for the one before it. The first offers no encryption without a key.
  position: 'http://ip-api.com',
  position2: 'https://ipwho.is',
  position3: 'https://ipapi.co',
};

export type OutsideService = keyof typeof addresses;

const TIME_LIMIT = 10_000;

/** The address of a request. Development and tests put one server of their own in the place of all. */
export function requestTo(service: OutsideService, path: string, query: Record<string, string | number> = {}): string {
  const standIn = process.env.NODE_ENV === 'production' ? undefined : process.env.TESSALINE_OUTSIDE_URL;
  const parameters = Object.entries(query).map(([name, value]) => `${name}=${encodeURIComponent(value)}`);
  return `${standIn ? `${standIn}/${service}` : addresses[service]}${path}${parameters.length > 0 ? `?${parameters.join('&')}` : ''}`;
}

/** The parsed reply. A reply that is no success fails with the text that `refused` makes of its status. */
export async function ask(request: string, userAgent: string, refused = (status: number) => `${request} → ${status}`): Promise<unknown> {
  let reply: Response;
  try {
    reply = await fetch(request, { headers: { 'user-agent': userAgent }, signal: AbortSignal.timeout(TIME_LIMIT) });
  } catch (error) {
    // "fetch failed" tells nobody that the computer is offline; its cause does.
    const cause = (error as Error).cause as NodeJS.ErrnoException | undefined;
    throw new Error(cause?.message || cause?.code || errorText(error));
  }
  if (!reply.ok) throw new Error(refused(reply.status));
  return reply.json();
}
