// An estimate of 5,000 lines as 20 scopes, as one scope and as one assembly. Window times are processor time of its main thread.
import { build } from 'rolldown';
import type { EstimateTree } from '../../src/contract/estimate-tree.ts';
import { DEFAULT_PARTITION_COMPONENTS } from '../../src/data/estimating/default-partition.ts';
import { inTransaction, statement } from '../../src/service/core/database.ts';
import { columns, insertRow } from '../../src/service/core/writer.ts';
import { deleteChildren, estimateTrees, loadEstimateTree } from '../../src/service/estimating/tree.ts';
import { type ScopeFields, treeWith } from '../../tests/support/estimate.ts';
import { showModule, startSampleApplication } from '../../tests/support/sample-application.ts';
import { median, report, reportTimes, timesOf } from '../measure.ts';

/**
 * The product of the three numbers is the size of the estimate: 1 × 3 × 10 = 30 lines, 20 × 25 ×
 * 10 = 5,000. Each key is also the estimate's name, by which the window finds it. The small shape
 * must stay first, since its wall key is the measure for the others.
 */
const SHAPES: Record<string, [scopes: number, assemblies: number, lines: number]> = {
  '30 lines': [1, 3, 10],
  '20 scopes': [20, 25, 10],
  'one scope': [1, 500, 10],
  'one assembly': [1, 1, 5000],
};
const WALL = { name: 'Partition', length_lf: 40, height_ft: 9, primary_qty: 360, stud_spacing_in_default: 16 };

// Bundled, as in the program: the loader of this script makes every call of an imported function several times as slow.
const { output } = await build({ input: 'src/rules/estimating/calculation.ts', output: { format: 'iife', name: 'bundle' }, write: false });
/**
 * The iife format assigns the exports to a variable named bundle, which the function body returns;
 * nothing is written to disk.
 */
const { calcEstimateTotals } = new Function(`${output[0].code}; return bundle`)() as { calcEstimateTotals(tree: EstimateTree): unknown };

const times = <Item>(count: number, make: (index: number) => Item) => Array.from({ length: count }, (_, index) => make(index));

/** The same rows through bare SQLite: what no save can go below. */
function rawSave(id: number): () => void {
  // Rows are read back from the stored estimate and turned into value lists here, outside the
  // returned function, so that the timing covers the transaction alone.
  const { trades, assemblies, components } = loadEstimateTree(id)!;
  const inserts = Object.entries({ estimate_trades: trades, estimate_assemblies: assemblies, estimate_components: components }).map(
    ([table, rows]) => {
      const names = [...columns(table)];
      const insert = statement(`insert into ${table} (${names.join()}) values (${names.map(() => '?').join()})`);
      const values = rows.map(row => names.map(name => row[name as keyof typeof row]));
      return () => values.map(row => insert.run(row));
    },
  );
  return () =>
    inTransaction(() => {
      deleteChildren(id);
      for (const insert of inserts) insert();
    });
}

/**
 * Saves each shape, but times those of 5,000 components alone; the 30 lines serve for the
 * comparison in the window.
 */
function measureService(name: string, tree: EstimateTree): void {
  const save = () => estimateTrees.saveEstimateTree!(tree) as { id: number };
  // The id goes back into the tree, so that the later saves carry it and rawSave can load the
  // stored rows.
  tree.estimate.id = save().id;
  if (tree.components.length < 5000) return;
  reportTimes(
    `${name}: the whole calculation`,
    timesOf(101, () => calcEstimateTotals(tree)),
    2,
  );
  const saving = median(timesOf(9, save));
  const raw = median(timesOf(9, rawSave(tree.estimate.id)));
  report(`${name}: save in the service, ${saving.toFixed(0)} ms against ${raw.toFixed(0)} raw`, saving / raw, 2, 'times');
}

let project = 0;
const application = await startSampleApplication({
  fill() {
    project = insertRow('projects', { name: 'Bench' }).id;
    for (const [name, [scopes, assemblies, lines]] of Object.entries(SHAPES)) {
      const wall = (): ScopeFields[1] => [WALL, ...times(lines, index => DEFAULT_PARTITION_COMPONENTS[index % 11])];
      const fields = times(scopes, (index): ScopeFields => [{ name: `Drywall ${index + 1}` }, ...times(assemblies, wall)]);
      measureService(name, treeWith({ name }, fields, { id: project }));
    }
  },
  // A getter, because the object is built while `project` is still 0; a plain property would keep
  // that 0.
  get project() {
    return project;
  },
  beforeLoad: page => page.evaluate(() => localStorage.setItem('hbk_estimating_autosave_seconds', 'off')),
});
const { page } = application;
const devtools = await page.context().newCDPSession(page);
// Counts the processor time of the thread, so waiting for the service adds nothing.
await devtools.send('Performance.enable', { timeDomain: 'threadTicks' });

// Plain scripts in place of locators, whose searches would be counted as the window's work.
const painted = () => page.evaluate('new Promise(done => requestAnimationFrame(() => setTimeout(done)))');
/**
 * Takes the condition as source text and tries it in the page every 20 ms, with no time limit of
 * its own.
 */
const until = (condition: string) =>
  page.evaluate(`new Promise(done => { const poll = () => (${condition} ? done() : setTimeout(poll, 20)); poll(); })`);
const element = (selector: string) => `document.querySelector('.estimating ${selector}')`;

/**
 * The metric is a running total in seconds: from 1.250 to 1.262 is 12 ms. Waiting for the paint
 * before the second reading brings layout and drawing into the sum.
 */
async function windowTime(work: () => Promise<unknown>): Promise<number> {
  const used = async () => (await devtools.send('Performance.getMetrics')).metrics.find(({ name }) => name === 'TaskDuration')!.value;
  const before = await used();
  await work();
  await painted();
  return ((await used()) - before) * 1000;
}

/**
 * What a key takes after a number has been typed in the field. The keys take turns, so that all of them see the same speed of the
 * computer. Other programs only add to a time: the median of the best round counts.
 */
async function keyTimes(...keys: [label: string, key: string][]): Promise<number[]> {
  const rounds: number[][] = [];
  for (let round = 0; round < 5; round++) {
    const durations = keys.map((): number[] => []);
    for (let run = 0; run < 7; run++) {
      for (const [index, [label, key]] of keys.entries()) {
        await page.evaluate(`{ const field = ${element(`[aria-label="${label}"]`)}; field.focus(); field.select(); }`);
        await painted();
        // The keys of one run type the same number, the next run a new one, from 1 to 35: round 2,
        // run 3 types 18. So each Enter commits another number than the Enter before it.
        await page.keyboard.type(String(round * 7 + run + 1));
        await painted();
        durations[index].push(await windowTime(() => page.keyboard.press(key)));
      }
    }
    rounds.push(durations.map(median));
  }
  // Picks per key, in the order of the arguments: medians of 9, 8, 12, 10 and 11 ms give 8.
  return keys.map((_, index) => Math.min(...rounds.map(medians => medians[index])));
}

interface TraceEvent {
  name: string;
  tid: number;
  tdur?: number;
}

/**
 * Records a trace around the work and picks the longest single task of the main thread by its
 * processor time. Trace times are in microseconds: 14,200 comes out as 14.2 ms.
 */
async function longestTask(work: () => Promise<unknown>): Promise<number> {
  const browser = page.context().browser()!;
  await browser.startTracing(page, { categories: ['devtools.timeline', 'disabled-by-default-devtools.timeline'] });
  await work();
  const events = JSON.parse(String(await browser.stopTracing())).traceEvents as TraceEvent[];
  // The page's scripts run on the main thread, so the first event of a script call tells its
  // number.
  const mainThread = events.find(event => event.name === 'FunctionCall')!.tid;
  return Math.max(...events.filter(event => event.name === 'RunTask' && event.tid === mainThread).map(event => event.tdur ?? 0)) / 1000;
}

try {
  await page.setViewportSize({ width: 1366, height: 768 });
  await showModule(page, 'estimating');
  let smallWallKey = 0;
  for (const name of Object.keys(SHAPES)) {
    // Looked up before the clock starts, as the locator's search would count as the window's work.
    const row = await page.locator('.estimating').getByText(name, { exact: true }).elementHandle();
    const opening = await windowTime(async () => {
      await row!.evaluate((cell: HTMLElement) => cell.click());
      await until(element('.scope-strip button'));
      await page.evaluate(`${element('.scope-strip button')}.click()`);
      await until(element('.line-row'));
    });
    // A digit that is not committed yet: what a key costs on this computer, without any calculation.
    const [rawKey, rateKey, wallKey] = await keyTimes(['Labour rate', '5'], ['Labour rate', 'Enter'], ['Wall length', '5']);
    const saving = await longestTask(async () => {
      await page.keyboard.press('Control+s');
      await until(`${element('.save-state')}.textContent.startsWith('Saved')`);
    });
    // Set once, by the 30 lines, whose own ratio is therefore 1. If their key takes 10 ms, 13 ms
    // in a large estimate gives 1.3, under the limit of 1.4.
    smallWallKey ||= wallKey;
    report(`${name}: opening, to the painted worksheet`, opening, 500);
    report(`${name}: a key in a rate, to the new bid (raw ${rawKey.toFixed(1)})`, rateKey, 16);
    report(`${name}: a key in a wall's length, ${wallKey.toFixed(1)} ms`, wallKey / smallWallKey, 1.4, 'times');
    report(`${name}: longest task during a save`, saving, 16);
    await page.getByRole('button', { name: 'Estimate History' }).click();
  }
} finally {
  await application.close();
}
