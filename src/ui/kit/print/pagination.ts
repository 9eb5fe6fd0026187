import { paperFontCss } from '../../../data/paper-font.ts';
import { type PageSetup, pageSizeCss, sheetSize } from './paper.ts';
import { pageNumber } from './style.ts';

/** A paginated document; lengths are CSS pixels. */
export interface Pages {
  /** False while only the first page is done. */
  whole: boolean;
  count: number;
  width: number;
  height: number;
  /** From the top of one sheet to the top of the next. */
  step: number;
  margins: { right: number; bottom: number };
  /** The CSS that makes the printed output match this preview. */
  css: string;
}

/** Page-break rules applied to every document. */
const BREAK_RULES_CSS = 'tr, thead, img, [data-pp-disclaimer] { break-inside: avoid; } h2, h3, h4 { break-after: avoid; }\n';
/** Hides the rows beyond what a first page can hold, to lay that page out quickly. */
const FIRST_PAGE_CSS = 'tr:nth-child(n + 100) { display: none !important; }';

/** Between two sheets on the screen. */
const GAP = 44;
const SIDES = ['top', 'right', 'bottom', 'left'] as const;
type Margins = Record<(typeof SIDES)[number], string>;

/** Pages are simulated with CSS columns, so page breaks must become column breaks. */
function breakColumns(style: CSSStyleDeclaration): void {
  for (const side of ['break-before', 'break-after'])
    if (/^(page|left|right|recto|verso)$/.test(style.getPropertyValue(side))) style.setProperty(side, 'column');
  if (style.breakInside === 'avoid-page') style.breakInside = 'avoid';
}

/** Makes print rules apply in the preview frame, and collects the document's @page margins. */
function asPrinted(rules: CSSRuleList, margins: Margins): void {
  for (const rule of rules as Iterable<CSSRule & { media?: MediaList; style?: CSSStyleDeclaration; cssRules?: CSSRuleList }>) {
    const { style, media, cssRules } = rule;
    if (rule.cssText.startsWith('@page')) {
      for (const side of SIDES) margins[side] = style?.getPropertyValue(`margin-${side}`) || margins[side];
      continue;
    }
    if (media) media.mediaText = /\bscreen\b/.test(media.mediaText) ? 'not all' : media.mediaText.replace(/\bprint\b/g, 'all');
    if (style) breakColumns(style);
    if (cssRules?.length) asPrinted(cssRules, margins);
  }
}

const prepared = new WeakMap<Document, Margins>();

function prepare(document: Document): Margins {
  const known = prepared.get(document);
  if (known) return known;
  const margins: Margins = { top: '1.5cm', right: '1.5cm', bottom: '1.5cm', left: '1.5cm' };
  for (const sheet of document.styleSheets) asPrinted(sheet.cssRules, margins);
  for (const element of document.querySelectorAll<HTMLElement>('[style*="break"]')) breakColumns(element.style);
  prepared.set(document, margins);
  return margins;
}

const SMALL_PRINT = '[data-pp-footer], [data-pp-disclaimer]';

function selectorOf(element: Element): string {
  const parent = element.parentElement!;
  return element.matches('body') ? 'body' : `${selectorOf(parent)} > :nth-child(${[...parent.children].indexOf(element) + 1})`;
}

/**
 * When the last page would hold only footer and disclaimer: the last row or block before them, which is to go along.
 * The browser does not do this by itself for `break-before: avoid` after a table.
 */
function companionOfSmallPrint(document: Document, lastPageTop: number, contentHeight: number): Element | undefined {
  const blocks = [...(document.querySelector(SMALL_PRINT)?.parentElement?.children ?? [])];
  const last = blocks.findLast(block => !block.matches(SMALL_PRINT) && block.getBoundingClientRect().height > 0);
  if (!last) return undefined;
  const row = [...last.querySelectorAll('thead ~ tbody > tr:not(.total-row)')].slice(1).at(-1);
  let companion = row ?? last;
  if (companion.getBoundingClientRect().height > contentHeight / 2) return undefined;
  while (companion.previousElementSibling?.matches('h2, h3, h4, .group')) companion = companion.previousElementSibling;
  // Also when it has only just slipped onto the last page: the printer rounds differently, and might find room for it before.
  const before = companion.previousElementSibling;
  return before && before.getBoundingClientRect().bottom <= lastPageTop ? companion : undefined;
}

/** Pages are laid out as wrapping columns, which Chromium knows from version 145. */
export const canPaginate = (): boolean => CSS.supports('column-wrap', 'wrap') && CSS.supports('column-height', '1px');

/** Gives a loaded document the font that it will have on paper. It must be there before pages are counted. */
export async function loadPaperFont(document: Document): Promise<void> {
  const style = Object.assign(document.createElement('style'), { textContent: paperFontCss(file => `/fonts/${file}`) });
  document.head.prepend(style);
  await Promise.allSettled([...document.fonts].map(face => face.load()));
}

/** The same font for a frame that is only looked at or edited. It stays out of the markup, and outlasts a change of it. */
export function showInPaperFont(frame: Document): void {
  const sheet = new frame.defaultView!.CSSStyleSheet();
  sheet.replaceSync(paperFontCss(file => `${location.origin}/fonts/${file}`));
  frame.adoptedStyleSheets = [sheet];
}

/**
 * Paginates a document as the printer will, using stacked CSS columns of page height. The browser breaks columns by the same rules
 * as pages: table headers repeat, rows stay whole and headings stay with their text. With `beginning` only the first page is laid
 * out.
 */
export function paginatePreview(document: Document, sheet: PageSetup, beginning = false): Pages {
  const margins = prepare(document);
  // The frame stays hidden until now, to avoid a wasted layout.
  document.defaultView!.frameElement?.removeAttribute('hidden');
  const { documentElement: root, body } = document;
  const [width, height] = sheetSize(sheet);
  const step = height + GAP;
  const own = document.getElementById('pp-sheets') ?? document.head.appendChild(document.createElement('style'));
  own.id = 'pp-sheets';
  const margin = SIDES.map(side => margins[side]).join(' ');
  const columns = (contentHeight: number) =>
    `html { display: block !important; box-sizing: border-box !important; width: ${width}px !important; max-width: none !important;
  height: auto !important; margin: 0 !important; padding: ${margin} !important; overflow: visible !important; background: none !important;
  columns: 1; column-fill: auto; column-wrap: wrap; column-height: ${contentHeight}px; row-gap: ${step - contentHeight}px; }\n`;
  const set = (css: string) => {
    own.textContent = css;
  };
  const count = () => Math.max(1, Math.round((root.getBoundingClientRect().height + GAP) / step));

  set(columns(height));
  const inset = getComputedStyle(root);
  const [top, right, bottom, left] = SIDES.map(side => Number.parseFloat(inset.getPropertyValue(`padding-${side}`))) as [
    number,
    number,
    number,
    number,
  ];
  const room = height - top - bottom;
  let onSheets = columns(room) + BREAK_RULES_CSS + (beginning ? FIRST_PAGE_CSS : '');
  set(onSheets);

  // Scale down a document that is wider than the page, so that nothing is cut off.
  const wide = body.scrollWidth / (width - left - right);
  const zoom = wide > 1.002 ? Number((0.995 / wide).toFixed(4)) : 1;
  let css = zoom < 1 ? `body { zoom: ${zoom}; }\n` : '';
  set(onSheets + css);
  const laidOut = { whole: !beginning, width, height, step, margins: { right, bottom } };
  if (beginning) return { ...laidOut, count: 1, css: '' };
  const pages = count();

  const companion = pages > 1 && companionOfSmallPrint(document, root.getBoundingClientRect().top + (pages - 1) * step, room);
  if (companion) {
    onSheets += `${selectorOf(companion)} { break-before: column !important; }\n`;
    css += `${selectorOf(companion)} { break-before: page; }\n`;
    set(onSheets + css);
  }

  // The footer stands at the foot of the last page.
  const footer = document.querySelector<HTMLElement>('[data-pp-footer]');
  if (footer && canPaginate()) {
    const atFoot = `body { position: relative; min-height: ${(pages * room - 1) / zoom}px; padding-bottom: ${footer.offsetHeight + 14}px; }
[data-pp-footer] { position: absolute; bottom: 0; left: 0; width: 100%; margin: 0; }\n`;
    set(onSheets + css + atFoot);
    if (count() === pages) css += atFoot;
    else set(onSheets + css);
  }
  css = `@media print { ${BREAK_RULES_CSS}${css} }\n@page { size: ${pageSizeCss(sheet)}; margin: ${margin}; ${pageNumber(pages > 1 || !canPaginate() ? '"/" counter(pages)' : '')} }`;
  return { ...laidOut, count: pages, css };
}

/** Whether the first page can be shown before the rest is laid out: its tables have fixed column widths, which later rows cannot change. */
export const isLongList = (document: Document): boolean =>
  document.querySelectorAll('tr').length > 300 && document.querySelector('[data-pp-style]') !== null;

/** Loads a document where nobody sees it, to measure it. */
export async function inHiddenFrame<Result>(text: string, measure: (loaded: Document) => Result | Promise<Result>): Promise<Result> {
  const frame = Object.assign(document.createElement('iframe'), { srcdoc: text, ariaHidden: 'true' });
  frame.setAttribute('sandbox', 'allow-same-origin');
  frame.hidden = true;
  frame.style.cssText = 'position:fixed;left:-10000px';
  const loaded = new Promise(resolve => frame.addEventListener('load', resolve, { once: true }));
  document.body.append(frame);
  try {
    await loaded;
    return await measure(frame.contentDocument!);
  } finally {
    frame.remove();
  }
}

export const layOut = (text: string, sheet: PageSetup): Promise<Pages> =>
  inHiddenFrame(text, async loaded => {
    await loadPaperFont(loaded);
    return paginatePreview(loaded, sheet);
  });

/** Puts a style at the end of a document's head. */
export function injectStyle(document: string, css: string): string {
  const style = `<style>${css}</style>`;
  const index = [/<\/head>/i, /<body/i].map(pattern => document.search(pattern)).find(found => found >= 0) ?? 0;
  return document.slice(0, index) + style + document.slice(index);
}
