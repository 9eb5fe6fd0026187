import DOMPurify from 'dompurify';
import { escapeHtml } from '../../../rules/values/text.ts';

export { escapeHtml };

/** Trusted, already escaped markup. Any other value is escaped as text. */
export class Html {
  readonly #text: string;
  constructor(text: string) {
    this.#text = text;
  }
  toString(): string {
    return this.#text;
  }
}

function written(value: unknown): string {
  if (value instanceof Html) return String(value);
  if (Array.isArray(value)) return value.map(written).join('');
  return typeof value === 'boolean' ? '' : escapeHtml(value);
}

/** Escapes every value; lists are joined; null and false give nothing. */
export const html = (parts: TemplateStringsArray, ...values: unknown[]): Html =>
  new Html(parts.reduce((text, part, index) => text + written(values[index - 1]) + part));

export const joined = (pieces: readonly unknown[], between: Html): Html =>
  html`${pieces.map((piece, index) => (index > 0 ? [between, piece] : piece))}`;

/** Sanitises untrusted markup (mail, converted files, templates): removes scripts, external resources and unsafe links. */
export const sanitizeHtml = (foreign: string | null | undefined): Html =>
  new Html(
    DOMPurify.sanitize(foreign ?? '', {
      FORCE_BODY: true,
      FORBID_TAGS: ['script', 'iframe', 'frame', 'frameset', 'object', 'embed', 'link', 'meta', 'base'],
      ALLOWED_URI_REGEXP: /^(?:(?:https?|mailto|tel):|[^a-z]|[a-z+.-]+(?:[^a-z+.\-:]|$))/i,
    }),
  );

const LOADS_NOTHING = "default-src 'none'; img-src data:; style-src 'unsafe-inline'; font-src 'self' data:";
const CSS_ADDRESS = /@import[^;]*;?|url\(\s*(?!["']?data:)[^)]*\)/gi;

/**
 * A whole document from elsewhere, with its styles and embedded pictures but nothing that runs or loads. It may be mailed and opened
 * outside the application, so it also carries a content policy of its own.
 */
export function sanitizeDocument(foreign: string): string {
  const root = DOMPurify.sanitize(foreign, {
    WHOLE_DOCUMENT: true,
    RETURN_DOM: true,
    USE_PROFILES: { html: true },
    ADD_TAGS: ['title'],
    FORBID_TAGS: ['form', 'input', 'button', 'select', 'textarea', 'audio', 'video', 'source', 'track'],
    FORBID_ATTR: ['srcset', 'background', 'poster'],
  }) as HTMLElement;
  for (const picture of root.querySelectorAll('[src]:not([src^="data:image/" i])')) picture.remove();
  for (const sheet of root.querySelectorAll('style')) sheet.textContent = sheet.textContent.replace(CSS_ADDRESS, ' ');
  for (const styled of root.querySelectorAll('[style]'))
    styled.setAttribute('style', styled.getAttribute('style')!.replace(CSS_ADDRESS, ' '));
  root
    .querySelector('head')
    ?.insertAdjacentHTML('afterbegin', `<meta charset="utf-8"><meta http-equiv="Content-Security-Policy" content="${LOADS_NOTHING}">`);
  return `<!DOCTYPE html>\n${root.outerHTML}`;
}
