import { escapeHtml, Html } from './html.ts';
import type { PrintDocument } from './page.ts';
import { inHiddenFrame } from './pagination.ts';

const SETTINGS = `<!--[if gte mso 9]><xml><w:WordDocument><w:View>Print</w:View><w:Zoom>100</w:Zoom></w:WordDocument></xml><![endif]-->`;

const DEFAULT_CSS = `@page Section1 { size: 8.5in 11in; margin: 1in; }
div.Section1 { page: Section1; }
body { font-family: 'Times New Roman', serif; font-size: 12pt; line-height: 1.4; }`;

/** Word reads it as a tab; other word processors show its spaces. Both make a single space of a tab character. */
const TAB = '<span style="mso-tab-count:1">&emsp;&emsp;</span>';

/** Converts a document for word processors. The document's own `css` overrides the default style. */
export function wordDocument(document: PrintDocument): string {
  const { title, head, body } = new DOMParser().parseFromString(document, 'text/html');
  const [own, authored] = ['style[data-pp-style]', 'style:not([data-pp-style])'].map(selector =>
    [...head.querySelectorAll(selector)].map(style => style.textContent).join('\n'),
  );
  return `<html xmlns:o="urn:schemas-microsoft-com:office:office" xmlns:w="urn:schemas-microsoft-com:office:word" xmlns="http://www.w3.org/TR/REC-html40">
<head>
<meta charset="utf-8">
<title>${escapeHtml(title)}</title>
${SETTINGS}
<style>${own}
${DEFAULT_CSS}
${authored}</style>
</head>
<body>
<div class="Section1">
${body.innerHTML.replace(/\t(?![^<>]*>)/g, TAB)}
</div>
</body>
</html>`;
}

/** Word processors ignore `max-width` and show a logo at its full size: each picture gets the size that it has on paper. */
export async function withPictureSizes(printed: PrintDocument): Promise<PrintDocument> {
  if (!printed.includes('<img')) return printed;
  return inHiddenFrame(printed, ({ images, documentElement, defaultView }) => {
    const frame = defaultView!.frameElement as HTMLElement;
    frame.hidden = false;
    frame.style.width = '8.5in';
    for (const image of images) Object.assign(image, { width: image.width, height: image.height });
    return documentElement.outerHTML;
  });
}

/** A line in capitals, with or without a number: "1.2 SCOPE OF WORK". */
const HEADING = /^[\d.]*\s*[A-Z][A-Z0-9 &/()'’,.–—-]{3,}$/;

/** Plain text as paragraphs that a word processor keeps: blank lines, indents, headings in bold. */
export function textToWordParagraphs(text: string | null | undefined): Html {
  const paragraphs = (text ?? '').split(/\r?\n/).map(line => {
    const trimmed = line.trim();
    if (!trimmed) return '<p>&nbsp;</p>';
    if (HEADING.test(trimmed)) return `<p><b>${escapeHtml(trimmed)}</b></p>`;
    return `<p>${escapeHtml(line).replace(/^ +/, indent => '&nbsp;'.repeat(indent.length))}</p>`;
  });
  return new Html(paragraphs.join('\n'));
}
