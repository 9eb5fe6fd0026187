// A ledger of 50,000 lines: from asking for the module to the painted table, and from a tick in the reconciliation to the new figures.
import { inTransaction, statement } from '../../src/service/core/database.ts';
import { insertRow } from '../../src/service/core/writer.ts';
import { showModule, startSampleApplication } from '../../tests/support/sample-application.ts';
import { reportTimes } from '../measure.ts';

/** Two lines for a cost entry; five for a paid bill with tax, one of them at the bank. */
const COST_ENTRIES = 15_000;
/**
 * 15,000 × 2 + 4,000 × 5 gives the 50,000 lines that the selector in the init script waits for.
 * Whoever changes one of the counts must change that number as well, or the wait for the table
 * never ends.
 */
const PAID_BILLS = 4000;
const ROUNDS = 5;

const application = await startSampleApplication({
  fill() {
    insertRow('projects', { name: 'Tower' });
    const cost = statement(`insert into cost_entries (project_id, description, vendor, amount, status, category, entry_date)
      values (1, 'Delivery for level ' || (@n % 9), 'Vendor ' || (@n % 300), 1 + @n * 0.31, 'approved', 'material', date('now', -(@n % 700) || ' days'))`);
    const bill = statement(`insert into invoices (project_id, invoice_number, vendor_name, amount, tax_amount, status, invoice_date)
      values (1, 'INV-' || @n, 'Vendor ' || (@n % 300), 100 + @n, 13, 'paid', date('now', -(1 + @n % 700) || ' days'))`);
    // One transaction for all 19,000 rows, as a commit for each row would make the filling much
    // slower.
    inTransaction(() => {
      for (let n = 0; n < COST_ENTRIES; n++) cost.run({ n });
      for (let n = 0; n < PAID_BILLS; n++) bill.run({ n });
    });
  },
});
const { page } = application;

// The script runs again on every load, before the scripts of the page. Each reload therefore
// starts with `asked` at 0, and the socket class is replaced before the application opens a
// socket.
await page.addInitScript(() => {
  let asked = 0;
  window.WebSocket = class extends WebSocket {
    constructor(address: string | URL) {
      super(address);
      this.addEventListener('message', event => {
        // Only a short message that names the navigation starts the clock, and `||=` keeps the
        // first one. `timeStamp` and `performance.now()` count from the same origin, so they can
        // be subtracted.
        if (event.data.length < 200 && event.data.includes('app:navigate')) asked ||= event.timeStamp;
      });
    }
  };
  const shownAfter = new Promise<number>(resolve => {
    const observer = new MutationObserver(() => {
      if (!document.querySelector('table[aria-rowcount="50000"] tr[data-index]')) return;
      observer.disconnect();
      // The frame callback runs before the paint, and the timer set in it fires as a later task.
      // The time thus includes the drawing of the rows.
      requestAnimationFrame(() => setTimeout(() => resolve(performance.now() - asked)));
    });
    observer.observe(document, { childList: true, subtree: true });
  });
  Object.assign(window, { shownAfter });
});

try {
  await page.setViewportSize({ width: 1366, height: 768 });
  const openings: number[] = [];
  for (let round = 0; round < ROUNDS; round++) {
    // Each round starts away from the ledger that the round before has left open.
    await showModule(page, 'landing');
    await page.reload();
    await page.getByRole('navigation', { name: 'Modules' }).waitFor();
    // The first screen has settled by then.
    await page.waitForTimeout(1500);
    await showModule(page, 'accounting');
    // `evaluate` waits for the promise. If the table is painted before this line is reached, the
    // stored time is returned unchanged.
    openings.push(await page.evaluate(() => (window as unknown as { shownAfter: Promise<number> }).shownAfter));
  }
  reportTimes('Ledger of 50,000 lines on screen', openings, 600);

  await page.getByRole('tab', { name: 'Bank Reconciliation' }).click();
  await page.getByLabel('Tick all').click();
  const ticks = await page.evaluate(async () => {
    const times: number[] = [];
    // Everything has just been ticked, so each click takes one tick away. The list is fixed before
    // the first click and holds only the rows present in the document at that moment.
    for (const row of document.querySelectorAll<HTMLElement>('.candidates tr[data-index]')) {
      // The pause lets the work of the click before come to an end, so that it does not count
      // towards the next one.
      await new Promise(resolve => setTimeout(resolve, 100));
      const start = performance.now();
      row.click();
      await new Promise(resolve => requestAnimationFrame(() => setTimeout(resolve)));
      times.push(performance.now() - start);
    }
    return times;
  });
  reportTimes(`A tick among ${PAID_BILLS} uncleared items`, ticks, 30);
} finally {
  await application.close();
}
