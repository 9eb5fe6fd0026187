/** On top of the kit's style for paper, which makes all text black. */
export const ESTIMATE_CSS = `
body { font: 9pt/1.4 Arial, sans-serif; }
.dark, tbody > tr.dark > td { background: #1e3a5f; }
.dark, .dark * { color: #fff !important; }
.ends { display: flex; gap: 24px; align-items: center; justify-content: space-between; }
.ends > .right { flex: none; max-width: 60%; }
.large { font-size: 20pt; font-weight: bold; line-height: 1.2; }

.cover { display: flex; flex-direction: column; gap: 24px; min-height: 245mm; break-after: page; }
.cover > .dark { padding: 24px 28px; }
.cover img { max-width: 260px; max-height: 80px; padding: 6px; background: #fff; }
.cover-title { margin-top: 16px; font-size: 11pt; }
.cover-title h1 { margin-bottom: 8px; font-size: 24pt; line-height: 1.2; overflow-wrap: anywhere; }
.cover-title .badge { font-size: 9pt; vertical-align: middle; }
.facts { display: grid; grid-template-columns: 1fr 1fr; gap: 14px 32px; }
.facts > div { padding-bottom: 6px; border-bottom: 1px solid #ddd; }
.facts dt, .acceptance > div { font-size: 7.5pt; letter-spacing: 0.05em; text-transform: uppercase; }
.facts dd { font-size: 11pt; }
.acceptance { display: grid; grid-template-columns: 1fr 1fr; gap: 14px 32px; margin-top: auto; break-inside: avoid; }
.acceptance > b { grid-column: 1 / -1; font-size: 11pt; }
.acceptance > div { height: 64px; border-bottom: 1px solid #000; }

header.ends { align-items: start; padding-bottom: 8px; border-bottom: 2px solid #1e3a5f; }
.project-info { display: grid; grid-template-columns: 1fr 1fr; gap: 2px 24px; margin: 10px 0; }
.lines { margin-top: 10px; }
.lines :is(th, td) { padding-inline: 4px; }
.lines th { letter-spacing: 0; text-transform: none; }
.lines .name { white-space: pre-line; overflow-wrap: anywhere; }
.lines tr.scope > td { font-weight: bold; border-color: #1e3a5f; }
.lines tr.assembly > td { font-weight: bold; background: #edf2f7; }
.lines :is(.scope, .assembly) { break-after: avoid; }
.totals { min-width: 320px; break-inside: avoid; }
.totals .dark td { font-size: 11pt; font-weight: bold; }
.boxed { margin-bottom: 10px; padding: 8px 10px; border: 1px solid #ccc; }
.boxed > b { display: block; break-after: avoid; }
.boxed > p { margin: 2px 0 0; }
footer.ends { align-items: start; margin-top: 18px; padding-top: 10px; line-height: 2.4; border-top: 1px solid #000; break-inside: avoid; }
`;
