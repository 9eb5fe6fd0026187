// Levelling of large quotes, and how long 5,000 bids or orders take from the service's answer to the screen.
import { inTransaction, statement } from '../../src/service/core/database.ts';
import { levelBids } from '../../src/ui/modules/bid-management/leveling/rules.ts';
import { showModule, startSampleApplication } from '../../tests/support/sample-application.ts';
import { reportTimes, timesOf } from '../measure.ts';

const ROWS = 5000;
const ROUNDS = 5;

/** Every line shares words with most others, and each bidder words a third of its lines in its own way. */
const quoteLine = (bidder: number, line: number) =>
  `${line + 1}. Supply and install material${line % 60} type${line} level${line % 7} ${line % 3 ? '' : `brand${bidder} model${bidder}x${line} finish${bidder}x${line} size${bidder}x${line}`}  $${(line * 37 + bidder).toLocaleString('en-CA')}`;
const sheet = Array.from({ length: 10 }, (_, id) => ({
  id,
  name: '',
  rawText: Array.from({ length: 500 }, (_, line) => quoteLine(id, line)).join('\n'),
}));
const levellings = timesOf(ROUNDS, () => levelBids(sheet));
reportTimes(`Levelling of 10 quotes of 500 lines into ${levelBids(sheet)!.rows.length} rows`, levellings, 100);

const application = await startSampleApplication({
  fill() {
    const bid = statement(`insert into bid_tracker (project_name, client, bid_due_date, status, estimated_value, project_type)
      values ('Tender ' || @n, 'Client ' || (@n % 40), date('now', (@n % 900 - 800) || ' days'), @status, @n * 731, 'Commercial')`);
    const order =
      statement(`insert into purchase_orders (project_id, po_number, vendor_name, description, amount, tax_amount, status, delivery_date)
      values (1, 'PO-' || @n, 'Vendor ' || (@n % 300), 'Delivery for level ' || (@n % 9), @n * 7.31, @n * 0.95, 'issued', date('now', (@n % 90 - 30) || ' days'))`);
    inTransaction(() => {
      for (let n = 0; n < ROWS; n++) {
        bid.run({ n, status: ['Active', 'Submitted', 'Lost', 'Withdrawn'][n % 4] });
        order.run({ n });
      }
    });
  },
});
const { page } = application;

// From the long answer to the painted frame. A list that the first screen has read already counts from the opening of its module.
await page.addInitScript(() => {
  let answered = 0;
  window.WebSocket = class extends WebSocket {
    constructor(address: string | URL) {
      super(address);
      this.addEventListener('message', event => {
        if (event.data.length > 200_000 || event.data.includes('app:navigate')) answered = event.timeStamp;
      });
    }
  };
  let resolve: (time: number) => void;
  Object.assign(window, {
    shownAfter: new Promise<number>(done => {
      resolve = done;
    }),
  });
  const observer = new MutationObserver(() => {
    if (!answered || !document.querySelector('.module-slot:not([hidden]) table[aria-rowcount] tr[data-index]')) return;
    observer.disconnect();
    requestAnimationFrame(() => setTimeout(() => resolve(performance.now() - answered)));
  });
  observer.observe(document, { childList: true, subtree: true });
});

try {
  await page.setViewportSize({ width: 1366, height: 768 });
  for (const [module, name] of Object.entries({ 'bid-management': 'bids', procurement: 'orders' })) {
    const times: number[] = [];
    for (let round = 0; round < ROUNDS; round++) {
      await page.reload();
      await page.getByRole('navigation', { name: 'Modules' }).waitFor();
      // The first screen has settled by then.
      await page.waitForTimeout(1500);
      await showModule(page, module);
      times.push(await page.evaluate(() => (window as unknown as { shownAfter: Promise<number> }).shownAfter));
    }
    reportTimes(`${ROWS} ${name} shown after the answer`, times, 250);
  }
} finally {
  await application.close();
}
