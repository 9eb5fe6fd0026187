// A proposal from an estimate of 5,000 lines: generating it, and typing in its document.
import { calcEstimateTotals } from '../../src/rules/estimating/calculation.ts';
import { insertRow } from '../../src/service/core/writer.ts';
import { proposalInput } from '../../src/ui/modules/estimating/proposal/rules.ts';
import { generateProposal } from '../../src/ui/shared/proposals/generate.ts';
import { type ScopeFields, treeWith } from '../../tests/support/estimate.ts';
import { proposalDraft } from '../../tests/support/proposal.ts';
import { showModule, startSampleApplication } from '../../tests/support/sample-application.ts';
import { reportTimes, timesOf } from '../measure.ts';

const ROUNDS = 21;
const TRADES = ['Concrete', 'Masonry', 'Steel', 'Roofing', 'Drywall'];

const many = <Item>(count: number, make: (index: number) => Item) => Array.from({ length: count }, (_, index) => make(index));
const scopes = many(
  20,
  (scope): ScopeFields => [
    { name: `${TRADES[scope % TRADES.length]} ${scope + 1}` },
    ...many(25, (assembly): ScopeFields[1] => [
      { name: `Assembly ${assembly + 1} — confirm on site` },
      ...many(10, line => ({ name: `Component ${line + 1}`, qty: 10 + line, labour_rate: 1.25, material_rate: 3.4 })),
    ]),
  ],
);

const tree = treeWith({ name: 'Tower' }, scopes);
const totals = calcEstimateTotals(tree);
for (const [name, choices] of Object.entries({
  'general contractor': {},
  'general contractor, every line priced': { showLineItems: true },
  subcontract: { proposalType: 'sub' },
  tender: { proposalType: 'tender' },
} as const)) {
  const times = timesOf(ROUNDS, () => generateProposal(proposalInput(proposalDraft(tree.estimate, totals, choices), {})));
  reportTimes(`5,000 lines, ${name}`, times, 100);
}

let project = 0;
const application = await startSampleApplication({
  async fill({ api }) {
    project = insertRow('projects', { name: 'Tower' }).id;
    await api.saveEstimateTree({ ...tree, estimate: { ...tree.estimate, project_id: project } });
  },
  get project() {
    return project;
  },
});
try {
  const { page } = application;
  await showModule(page, 'estimating');
  await page.getByTitle('Open Proposal builder for this estimate').click();
  async function timeKeys(): Promise<number[]> {
    const times: number[] = [];
    for (let round = 0; round < ROUNDS; round++) {
      const start = performance.now();
      await page.keyboard.press('x');
      await page.evaluate(() => new Promise(drawn => requestAnimationFrame(() => setTimeout(drawn))));
      times.push(performance.now() - start);
    }
    return times;
  }
  await page.getByLabel('Letter body').click();
  reportTimes('a key in the settings panel, until the new document is drawn', await timeKeys());
  await page.frameLocator('.proposal-document iframe').getByText('Respectfully submitted,').click();
  reportTimes('a key in the document, until it is drawn', await timeKeys(), 50);
} finally {
  await application.close();
}
