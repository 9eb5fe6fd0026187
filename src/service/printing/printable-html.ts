import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import { fileURLToPath } from 'node:url';
import { PAPER_FONT_FOLDER, paperFontCss } from '../../data/paper-font.ts';
import { escapeHtml } from '../../rules/values/text.ts';
import { desktop } from '../core/desktop.ts';
import { dataUrl, fileToDataUrl } from '../files/opening.ts';

/** A document may run its own scripts and styles. It loads nothing and sends nothing. */
export const PRINT_CSP =
  "default-src 'none'; script-src 'unsafe-inline'; style-src 'unsafe-inline'; img-src data: blob: file:; font-src data:; connect-src 'none'; base-uri 'none'; form-action 'none';";

/** A page that prints itself and a window that prints it open one dialog, not two. */
const PRINT_DEDUPE = `<script>(function(){var real=window.print,last=-4000;window.print=function(){var now=performance.now();if(now-last<4000)return;last=now;real.call(window)}})()</script>`;

const HEAD = /<head(?:\s[^>]*)?>/i;
const HTML = /<html(?:\s[^>]*)?>/i;

/** Inserts an element at the start of the document's head. */
function atHead(html: string, element: string): string {
  if (HEAD.test(html)) return html.replace(HEAD, tag => tag + element);
  if (HTML.test(html)) return html.replace(HTML, tag => `${tag}<head>${element}</head>`);
  // In front of the doctype it would put the page into quirks mode.
  return html.replace(/^(\s*<!doctype[^>]*>)?/i, doctype => doctype + element);
}

export const withPrintCSP = (html: string): string => atHead(html, `<meta http-equiv="Content-Security-Policy" content="${PRINT_CSP}">`);
export const withPrintDedupe = (html: string): string => atHead(html, PRINT_DEDUPE);

/** The first title of a page is the one that its window shows. */
export const withTitle = (html: string, title: string): string => atHead(html, `<title>${escapeHtml(title)}</title>`);

let fontStyle: string | undefined;

export function withPaperFont(html: string): string {
  const embedded = (file: string) => dataUrl('font/woff2', readFileSync(join(desktop().folders.resources, PAPER_FONT_FOLDER, file)));
  fontStyle ??= `<style>${paperFontCss(embedded)}</style>`;
  return atHead(html, fontStyle);
}

/** A file address where a picture is loaded from: in a `src` attribute or in `url(…)`, up to the quote that began it. */
const FILE_PICTURE = /(?<=\ssrc="|url\(")file:\/\/[^"]+|(?<=\ssrc='|url\(')file:\/\/[^']+|(?<=url\()file:\/\/[^)]+/gi;

/** Inlines local pictures as data URLs. Files that are not allowed or not pictures are left out. */
export async function withPictures(html: string): Promise<string> {
  if (!html.includes('file://')) return html;
  const pictures = new Map<string, string>();
  for (const address of new Set(html.match(FILE_PICTURE))) {
    const picture = await readPicture(address).catch(() => '');
    pictures.set(address, picture.startsWith('data:image/') ? picture : 'data:,');
  }
  return html.replace(FILE_PICTURE, address => pictures.get(address)!);
}

const readPicture = async (address: string) =>
  fileToDataUrl(fileURLToPath(address.replace(/&#(0?39|x27);/g, "'").replaceAll('&amp;', '&')));
