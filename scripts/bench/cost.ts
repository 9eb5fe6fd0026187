// Cost control with 500 budget lines and 20,000 cost entries, and a schedule of 2,000 tasks.
import { computeCriticalPath } from '../../src/rules/schedule/critical-path.ts';
import { addDaysIso } from '../../src/rules/values/dates.ts';
import { inTransaction, statement } from '../../src/service/core/database.ts';
import { showModule, startSampleApplication } from '../../tests/support/sample-application.ts';
import { report, reportTimes, timesOf } from '../measure.ts';

const ROUNDS = 5;

/**
 * Ten tasks at a time depend on the last of the ten before. Index 25 gives 25 - 1 - 5 = 19, as do
 * all from 20 to 29; the first ten have no predecessor. The longest chain is therefore 200 tasks
 * deep. The same rows fill the schedule of the sample project further down.
 */
const tasks = Array.from({ length: 2000 }, (_, index) => ({
  id: index + 1,
  wbs: `T.${index}`,
  predecessor: index < 10 ? '' : `T.${index - 1 - (index % 10)}`,
  start_date: addDaysIso('2026-01-05', index / 3),
  end_date: addDaysIso('2026-01-05', index / 3 + (index % 20)),
}));
const paths = timesOf(ROUNDS, () => computeCriticalPath(tasks));
reportTimes('Critical path of 2,000 tasks', paths, 20);

const application = await startSampleApplication({
  async fill({ api }) {
    await api.createProject({ name: 'Regional Hospital', start_date: '2026-01-05', end_date: '2028-01-05' });
    const line = statement(`insert into masterformat_budget (project_id, scope, division_id, description, original_budget, percent_complete)
      values (1, 'Scope ' || (@n % 50), printf('%02d', @n % 25), 'Work package ' || @n, 90000 + @n * 731, @n % 100)`);
    // `iif` gives "committed" where the number is divisible by 41, which is 488 of the 20,000
    // entries; the rest are direct costs.
    const entry =
      statement(`insert into cost_entries (project_id, scope, division_id, description, vendor, invoice_number, amount, tax_amount, status, category, entry_date)
      values (1, 'Scope ' || (@n % 50), printf('%02d', @n % 25), 'Delivery for level ' || (@n % 9), 'Vendor ' || (@n % 300), 'INV-' || @n,
        @n * 0.31, @n * 0.04, 'approved', iif(@n % 41, 'direct', 'committed'), date('now', (-@n % 700) || ' days'))`);
    const task = statement(`insert into schedule_tasks (id, project_id, name, wbs, predecessor, start_date, end_date, pct_complete)
      values (@id, 1, 'Task ' || @id, @wbs, @predecessor, @start_date, @end_date, @id % 100)`);
    inTransaction(() => {
      for (let n = 0; n < 500; n++) line.run({ n });
      for (let n = 0; n < 20_000; n++) entry.run({ n });
      for (const row of tasks) task.run(row);
    });
  },
});
const { page } = application;

/** Milliseconds from a click until the frame in which an element has appeared, or changed its text, is painted. */
const timeClick = (button: string, result: string) =>
  page.locator(button).evaluate(
    (element: HTMLElement, selector) =>
      new Promise<number>(resolve => {
        // Undefined while nothing matches the selector, so the first appearance of the element
        // counts as a change of its text.
        const text = () => document.querySelector(selector)?.textContent;
        // Both are read before the click. If the click leaves the text as it was, the promise
        // never resolves, so callers must choose an element whose text will differ.
        const [before, start] = [text(), performance.now()];
        const observer = new MutationObserver(() => {
          if (text() === before) return;
          observer.disconnect();
          requestAnimationFrame(() => setTimeout(() => resolve(performance.now() - start)));
        });
        // Observing starts before the click, so that a change made during the click itself is not
        // missed. `characterData` covers text that is edited in place without a new node.
        observer.observe(document, { childList: true, subtree: true, characterData: true });
        element.click();
      }),
    result,
  );

const FIRST_ROW = '.cost-control .scope-table tr[data-line]';

try {
  await page.setViewportSize({ width: 1366, height: 768 });
  const times: Record<string, number[]> = {};
  // Collects the times of all rounds under one name, as the limits are applied only after the last
  // round.
  const note = (name: string, time: number) => {
    times[name] = [...(times[name] ?? []), time];
  };
  for (let round = 0; round < ROUNDS; round++) {
    await page.reload();
    await page.getByRole('tab', { name: 'Cost & Finance' }).click();
    // The first screen has settled by then.
    await page.waitForTimeout(1500);
    note('Cost control shown', await timeClick('nav[aria-label=Modules] button:has-text("Cost Control")', FIRST_ROW));
    // No title may be the tab that is already open: its first row would stay the same and
    // `timeClick` would wait for ever. The same holds for the order of the titles.
    for (const title of ['Cost Entries & AC', 'Change Orders', '% Complete', 'Forecast & EAC', 'Committed', 'MasterFormat Budget']) {
      await page.waitForTimeout(300);
      note(`Tab "${title}"`, await timeClick(`.cost-control [role=tab]:has-text("${title}")`, FIRST_ROW));
    }
    await page.getByRole('tab', { name: 'Cost Entries & AC' }).click();
    await page.locator('.scope-table tr[data-index]').first().click();
    // The amount grows by one with each round, from 1000 to 1004. Saving the amount of the round
    // before could leave the figures unchanged, and the wait for them would not end.
    await page.getByLabel('Amount').fill(String(1000 + round));
    await page.waitForTimeout(300);
    note('A saved cost in the figures', await timeClick('[role=dialog] .button.main', '.cost-control .figures'));
  }
  for (const [name, measured] of Object.entries(times))
    reportTimes(name, measured, name.startsWith('Tab') ? 150 : name.includes('saved') ? 300 : 400);

  await showModule(page, 'schedule');
  await page.locator('.gantt li').first().waitFor();
  await page.waitForTimeout(500);
  const frames = await page.locator('.gantt').evaluate(async chart => {
    const lengths: number[] = [];
    // Each awaited frame yields its own timestamp, so the differences are the real distances
    // between frames. 200 frames of 240 pixels cover up to 48,000 pixels; at the end of the chart
    // the browser holds the position.
    for (let before = await new Promise(requestAnimationFrame); lengths.length < 200; ) {
      chart.scrollTop += 240;
      const now = await new Promise(requestAnimationFrame);
      lengths.push(now - before);
      before = now;
    }
    return lengths;
  });
  // The maximum counts here, so a single stall is enough to break the limit. At 60 frames a
  // second, 50 ms are about three frames.
  report('Longest frame while the Gantt chart scrolls', Math.max(...frames), 50);
} finally {
  await application.close();
}
