import type { IncomingMessage } from 'node:http';
import http from 'node:http';
import https from 'node:https';

const HEADERS = { 'User-Agent': 'Tessaline-Updater', 'Cache-Control': 'no-cache' };
const REDIRECTS = [301, 302, 307, 308];

/** Fetches from the update server. Follows redirects only within that server. */
export async function get(url: string | URL, { timeoutMs = 15_000, redirects = 3 } = {}): Promise<IncomingMessage> {
  const address = new URL(url);
  const response = await new Promise<IncomingMessage>((resolve, reject) => {
    const request = (address.protocol === 'http:' ? http : https).get(address, { headers: HEADERS, timeout: timeoutMs });
    let answer: IncomingMessage | undefined;
    request.on('error', reject);
    request.on('timeout', () => void (answer ?? request).destroy(new Error('Update server did not respond')));
    request.on('response', incoming => {
      answer = incoming;
      resolve(incoming);
    });
  });
  const { statusCode = 0, headers } = response;
  if (REDIRECTS.includes(statusCode) && headers.location && redirects > 0) {
    response.resume();
    const next = new URL(headers.location, address);
    if (next.protocol !== 'https:' || next.host !== address.host) throw new Error('Update server redirected to another host');
    return get(next, { timeoutMs, redirects: redirects - 1 });
  }
  if (statusCode !== 200) {
    response.resume();
    throw new Error(`Update server returned ${statusCode}`);
  }
  return response;
}
