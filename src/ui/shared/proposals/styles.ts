/** The look of proposals and contract sheets. Selectors are kept simple, since word processors skip the others. */
import { PAGE_NUMBER, runningHeads } from '../../kit/print/style.ts';

const NAVY = '#14213d';
export const AMBER = '#b45309';
export const MUTED = '#55607a';
export const RULE = '#cfd5e0';

export const PROPOSAL_BASE_CSS = `
* { box-sizing: border-box; }
body { margin: 0; color: ${NAVY}; font-family: Arial, Helvetica, sans-serif; font-size: 9.5pt; line-height: 1.4; overflow-wrap: break-word; print-color-adjust: exact; }
h1 { margin: 0 0 6pt; font-size: 13pt; break-after: avoid; }
h2 { margin: 9pt 0 4pt; padding-bottom: 2pt; font-size: 9.5pt; letter-spacing: 0.4pt; text-transform: uppercase; border-bottom: 1.2pt solid ${NAVY}; break-after: avoid; }
h3 { margin: 7pt 0 3pt; font-size: 9.5pt; break-after: avoid; }
p { margin: 0 0 4pt; }
p:has(+ table, + ul, + ol, + div), h1 + p:has(+ h2) { break-after: avoid; }
.blist + .tiny, .blist li:nth-child(2), .blist li + li:last-child { break-before: avoid; }
table { width: 100%; border-collapse: collapse; }
td { padding: 0; }
thead { display: table-header-group; }
tr, li, .keep { break-inside: avoid; }
.num { text-align: right; white-space: nowrap; }
.nowrap { white-space: nowrap; }
.tiny { color: ${MUTED}; font-size: 8pt; }
.blist { margin: 0 0 4pt; padding-left: 14pt; }
.blist li { margin-bottom: 1pt; }

.bf { margin: 4pt 0 6pt; }
.bf th { padding: 3pt 5pt; font-size: 7.5pt; letter-spacing: 0.4pt; text-align: left; text-transform: uppercase; background: #eef1f6; border-bottom: 1pt solid ${NAVY}; }
.bf th.num { text-align: right; }
.bf td { padding: 2.5pt 5pt; font-size: 8.8pt; vertical-align: top; border-bottom: 0.5pt solid ${RULE}; }
.bf .sub-row td { font-weight: bold; border-top: 1pt solid ${NAVY}; }
.bf .grand-row td { padding: 4pt 5pt; color: #fff; font-size: 9.5pt; font-weight: bold; background: ${NAVY}; }
.sub-row, .grand-row { break-before: avoid; }

.bf-head { margin-bottom: 6pt; border-bottom: 2.5pt solid ${NAVY}; }
.co { padding-bottom: 6pt; font-size: 12pt; line-height: 1.15; }
.co img { display: block; max-width: 90pt; max-height: 34pt; margin-bottom: 3pt; }
.co small { display: inline-block; margin-top: 2pt; color: ${MUTED}; font-size: 8pt; line-height: 1.35; }
.ttl { padding: 0 0 6pt 12pt; }
.k { color: ${AMBER}; font-size: 7.5pt; font-weight: bold; letter-spacing: 2.5pt; text-transform: uppercase; }
.t { font-size: 14pt; font-weight: bold; line-height: 1.2; text-wrap: balance; }
.no { color: ${MUTED}; font-size: 8pt; }

.bf-to { margin-bottom: 10pt; table-layout: fixed; }
.l { width: 24mm; padding: 4pt 0 1.5pt; color: ${MUTED}; font-size: 7.5pt; line-height: 1.15; text-transform: uppercase; vertical-align: bottom; }
.v + .l { width: 27mm; padding-left: 5mm; }
.v { width: auto; height: 17pt; padding-top: 3pt; font-weight: bold; vertical-align: bottom; border-bottom: 1pt solid ${RULE}; }

.sp-box { margin: 6pt 0 8pt; border: 1.5pt solid ${NAVY}; border-radius: 3pt; break-inside: avoid; }
.sp-box td { padding: 2.5pt 9pt; }
.sp-box .main td { padding-block: 5pt; }
.sp-box .main .num { font-size: 13pt; }
.sp-words { font-size: 8.8pt; font-style: italic; border-top: 0.75pt dashed ${RULE}; border-bottom: 0.75pt solid ${RULE}; }

.fill { display: inline-block; height: 10pt; vertical-align: text-bottom; border-bottom: 1pt solid ${NAVY}; }
.chk { display: inline-block; width: 7pt; height: 7pt; margin-right: 4pt; border: 1pt solid ${NAVY}; }

.clause { margin-bottom: 6pt; table-layout: fixed; break-inside: avoid; }
.n { width: 7mm; color: ${AMBER}; font-size: 9pt; font-weight: bold; }
.h { margin-bottom: 3pt; font-size: 8.5pt; font-weight: bold; letter-spacing: 0.5pt; text-transform: uppercase; border-bottom: 1pt solid ${RULE}; }
.clause p, .clause li { font-size: 9.2pt; }

.exec, .sig-grid { table-layout: fixed; break-inside: avoid; }
.f, .block { padding-right: 18pt; vertical-align: top; }
.f + .f, .block + .block { padding: 0 0 0 18pt; }
.line { height: 20pt; margin-top: 5pt; border-bottom: 1pt solid ${NAVY}; }
.caption { padding-top: 1pt; color: ${MUTED}; font-size: 7.5pt; text-transform: uppercase; }

@media screen {
  body { padding: 20pt 0 1pt; background: #e5e8ee; }
  .page { max-width: 210mm; min-height: 297mm; margin: 0 auto 20pt; padding: 12mm 14mm; background: #fff; box-shadow: 0 1pt 8pt rgb(0 0 0 / 18%); }
}
`;

const SCOPE_LIST_CSS = `
.sow-div { margin: 8pt 0 3pt; font-size: 9.5pt; font-weight: bold; text-transform: uppercase; border-bottom: 1.5pt solid ${NAVY}; break-after: avoid; }
.sow-scope { margin-bottom: 5pt; break-inside: avoid; }
.sow-scope.long { break-inside: auto; }
.st { font-size: 9.3pt; font-weight: bold; break-after: avoid; }
.sow-scope ul { margin: 1pt 0 0; padding-left: 14pt; list-style: disc; }
.sow-scope li { font-size: 9pt; line-height: 1.35; }
.q { color: ${MUTED}; }
.inc { display: block; color: ${MUTED}; font-size: 8.5pt; }
`;

/** What is pasted fits the page, too. Cells copied from Excel would not wrap, and columns from Google Sheets would keep their width. */
export const PASTED_CSS = `
img { max-width: 100%; height: auto; max-height: 230mm; object-fit: contain; }
table { max-width: 100%; }
td[style*='nowrap'] { white-space: normal !important; }
table[style*='fixed'] { width: auto !important; table-layout: auto !important; }
`;

const LETTER_CSS = `
.page + .page { break-before: page; }
.sec-gap { height: 10pt; }
.sec-gap + h1, .sec-gap + .keep > h1:first-child { padding-top: 6pt; border-top: 0.5pt solid ${RULE}; }
.letter-meta { margin: 14pt 0 10pt; }
.letter p { margin-bottom: 7pt; text-align: justify; }
.signer { margin-top: 10pt; break-inside: avoid; }
.signer img { display: block; max-width: 140pt; max-height: 38pt; margin: 2pt 0; }
.signer .line { width: 140pt; margin-bottom: 3pt; }
.price-box { display: flex; align-items: baseline; justify-content: space-between; margin: 6pt 0; padding: 6pt 9pt; font-weight: bold; border: 1.5pt solid ${NAVY}; border-radius: 3pt; }
.price-box .val { font-size: 13pt; }
.meta-grid { display: grid; grid-template-columns: 1fr 1fr; gap: 4pt; margin: 4pt 0; }
.meta-grid .item { padding: 3pt 7pt; background: #eef1f6; }
.meta-grid .val { font-weight: bold; }
.accept-box { margin: 6pt 0; padding: 6pt 9pt; background: #fdf6ec; border-left: 3pt solid ${AMBER}; }
.sig-grid { margin-top: 8pt; }
.footer-strip { margin-top: 12pt; padding-top: 4pt; color: ${MUTED}; font-size: 8pt; text-align: center; border-top: 0.5pt solid ${RULE}; }
`;

interface RunningTexts {
  projectName?: string | null;
  companyName?: string;
  proposalNo: string;
  today: string;
}

/** The style sheet that every form of proposal starts with. */
export function proposalPageCss({ projectName, companyName = '', proposalNo, today }: RunningTexts): string {
  const heads = {
    'top-left': [...(projectName || 'Proposal')].slice(0, 55).join(''),
    'top-right': proposalNo,
    'bottom-left': companyName,
    'bottom-center': PAGE_NUMBER,
    'bottom-right': today,
  } as const;
  return `
@page { size: A4; margin: 16mm 14mm 14mm; }
@page :first { margin: 14mm; }
${runningHeads(heads, { skipFirst: true })}${PROPOSAL_BASE_CSS}${SCOPE_LIST_CSS}${PASTED_CSS}${LETTER_CSS}`;
}
