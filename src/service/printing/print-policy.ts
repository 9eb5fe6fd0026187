import { fileURLToPath } from 'node:url';
import { fileToDataUrl } from '../files/dialogs.ts';

/** A document may run its own scripts and styles. It loads nothing and sends nothing. */
export const PRINT_CSP =
  "default-src 'none'; script-src 'unsafe-inline'; style-src 'unsafe-inline'; img-src data: blob: file:; font-src data:; connect-src 'none'; base-uri 'none'; form-action 'none';";

/** A page that prints itself and a window that prints it open one dialog, not two. */
const PRINT_DEDUPE = `<script>(function(){var real=window.print,last=-4000;window.print=function(){var now=performance.now();if(now-last<4000)return;last=now;real.call(window)}})()</script>`;

const HEAD = /<head(?:\s[^>]*)?>/i;
const HTML = /<html(?:\s[^>]*)?>/i;

/** Puts an element in front of everything else in the head. */
function atHead(html: string, element: string): string {
  if (HEAD.test(html)) return html.replace(HEAD, tag => tag + element);
  if (HTML.test(html)) return html.replace(HTML, tag => `${tag}<head>${element}</head>`);
  return element + html;
}

export const withPrintCSP = (html: string): string => atHead(html, `<meta http-equiv="Content-Security-Policy" content="${PRINT_CSP}">`);
export const withPrintDedupe = (html: string): string => atHead(html, PRINT_DEDUPE);

const FILE_PICTURE = /(["'(])(file:\/\/[^"'()<>]+)/gi;

/** Pictures that lie in files become part of the document. One that may not be read, or is none, is left out. */
export async function withPictures(html: string): Promise<string> {
  const addresses = new Set([...html.matchAll(FILE_PICTURE)].map(found => found[2]!));
  if (addresses.size === 0) return html;
  const pictures = new Map<string, string>();
  for (const address of addresses) {
    const picture = await readPicture(address).catch(() => '');
    pictures.set(address, picture.startsWith('data:image/') ? picture : 'data:,');
  }
  return html.replace(FILE_PICTURE, (_found, before: string, address: string) => before + pictures.get(address));
}

const readPicture = async (address: string) => fileToDataUrl(fileURLToPath(address.replaceAll('&amp;', '&')));
