import type { Desktop } from '../platform/desktop.ts';

/** The protocols that links may open outside the application. */
const EXTERNAL_PROTOCOLS = ['https:', 'http:', 'mailto:', 'tel:'];
const PROGRAMS = ['mailto:', 'tel:'];

/** Handles a blocked navigation or pop-up by opening the address externally, if allowed. */
export function followAddress(desktop: Desktop, address: string, where: 'here' | 'new window'): void {
  const protocol = URL.canParse(address) ? new URL(address).protocol : '';
  if ((where === 'here' ? PROGRAMS : EXTERNAL_PROTOCOLS).includes(protocol)) void desktop.openAddress(address);
  else if (where === 'here') console.warn('[Security] Blocked navigation to:', address);
}

const PERMITTED = ['http:', 'https:', 'mailto:', 'tel:', 'sms:', 'msteams:'];

/** Opens a link that a screen shows. Files and other programs are never started this way. */
export async function openExternal(desktop: Desktop, link: unknown): Promise<{ ok: true }> {
  if (typeof link !== 'string' || !link.trim()) throw new Error('url required');
  let url: URL;
  try {
    url = new URL(link);
  } catch (error) {
    throw new Error(`Invalid URL: ${(error as Error).message}`);
  }
  if (!PERMITTED.includes(url.protocol)) throw new Error(`Invalid URL: Protocol not permitted: ${url.protocol}`);
  // A line break would inject mail headers, such as Bcc.
  if (url.protocol === 'mailto:' && /[\r\n]|%0[ad]/i.test(link)) {
    throw new Error('Invalid URL: Illegal control character in mailto URL');
  }
  void desktop.openAddress(link);
  return { ok: true };
}
