import { NAVY } from '../paper.ts';

export const DEEP_DIVE_CSS = `
body { color: #1e293b; font: 10pt 'Segoe UI', Arial, sans-serif; }
main { padding: 14mm 16mm 0; }
.page-break { break-before: page; }
h3 { margin: 10pt 0 0; color: #475569; font-size: 9pt; }
table { margin-top: 6pt; font-size: 9pt; }
th { padding: 4pt 6pt; font-size: 8pt; }
td { padding: 4pt 6pt; }
td:first-child { min-width: 48pt; }
.date { white-space: nowrap; }
.missing { font-size: 8.5pt; }
.kpi > .value.long { font-size: 12pt; }
.kpi > .value.longest { font-size: 10.5pt; }
table.small { font-size: 8pt; }
table.budget { font-size: 7.5pt; }
table.budget :is(th, td) { padding: 4pt 3pt; font-size: inherit; }
table.budget td:first-child { min-width: 66pt; }
table.budget tr.total { color: #fff; background: ${NAVY}; }
table.risks th { background: #7c2d12; }
td.text-gray { font-size: 8pt; }
[data-pp-disclaimer] { margin-top: 14pt !important; break-inside: avoid; break-before: avoid; }

.banner { padding: 32pt 22pt 22pt; color: #fff; background: linear-gradient(135deg, #0f172a, ${NAVY} 55%, #1d4ed8); border-radius: 8pt; }
.banner .kicker { font-size: 8pt; letter-spacing: 0.12em; text-transform: uppercase; }
.banner h1 { margin: 10pt 0 4pt; color: inherit; font-size: 24pt; line-height: 1.15; border: 0; overflow-wrap: anywhere; }
.banner .facts { display: flex; flex-wrap: wrap; gap: 4pt 10pt; align-items: center; margin: 12pt 0 20pt; font-size: 9pt; }
.banner .cards { grid-auto-columns: auto; }
.banner .kpi { border-color: #ffffff40; }
.banner .label { color: #e2e8f0; }
.prepared { display: flex; justify-content: space-between; margin: 10pt 0 24pt; color: #64748b; font-size: 9pt; }
.contents { padding: 4pt 16pt 6pt; background: #f8fafc; border: 1pt solid #e2e8f0; border-radius: 6pt; }
.contents h3 { color: ${NAVY}; font-size: 11pt; }
.contents ol { padding-left: 16pt; line-height: 1.8; }
.final-price { display: flex; gap: 12pt; align-items: center; justify-content: space-between; margin: 10pt 0; padding: 10pt 12pt; background: #f0fdf4; border: 1pt solid #bbf7d0; border-radius: 5pt; break-inside: avoid; }
.final-price small { display: block; color: #64748b; }
.final-price > strong { color: #16a34a; font-size: 18pt; }
`;
