/** Everything that leaves the house on paper, as a PDF or as a file for a word processor. */
export { disclaimerText } from './disclaimers.tsx';
export { block, svgToDataURL } from './documents/block.ts';
export { printCurrentView, saveCurrentView } from './documents/current-view.ts';
export { deliver } from './documents/deliver.ts';
export { escapeHtml, fillText, Html, html, safeLink, sanitizeHtml } from './documents/html.ts';
export { letterhead, type PrintDocument, page } from './documents/page.ts';
export { PAPER_SIZES } from './documents/paper.ts';
export { type PrintedTable, printTable } from './documents/print-table.ts';
export type { PaperColumn } from './documents/table.ts';
export { textToWordParagraphs } from './documents/word.ts';
