import type { MonthCost, UncostedBill } from '../../contract/reports.ts';
import { isDepreciationCost } from '../accounting/ledger.ts';
import { documentDue, entriesOf, markedPayments, type SettlementEntry } from '../billing/settlement.ts';
import { ownersReleases, type Release } from '../holdback/holdback.ts';
import { monthKey } from '../values/dates.ts';
import { isActualCostEntry, isIssuedClaim } from '../values/statuses.ts';
import { groupBy, num, type Stored, sumOf } from '../values/values.ts';
import { isPaid, type SettlementRecords } from './counting.ts';

type DateField =
  | 'invoice_date'
  | 'submitted_date'
  | 'period_end'
  | 'claim_date'
  | 'created_at'
  | 'paid_date'
  | 'payment_date'
  | 'note_date'
  | 'release_date'
  | 'month';
type Dated = Partial<Record<DateField, string | null>>;
type ClaimAmount = 'net_amount' | 'total_amount' | 'gross_amount' | 'claim_amount';

export interface CashRecords {
  claims: readonly (Dated & Partial<Record<ClaimAmount | 'id' | 'status', Stored>>)[];
  settlements: SettlementRecords<Dated & SettlementEntry>;
  releases: readonly (Dated & Release & { tax_amount?: Stored })[];
  costsByMonth: readonly MonthCost[];
  /** Only these: a bill that is also a cost entry would count twice. */
  uncostedBills: readonly (Partial<UncostedBill> & Pick<UncostedBill, 'id'>)[];
}

/** How a report dates claims: in each list of fields, the first one with a value is used. */
interface CashRules {
  /** Empty: the report shows no billings. */
  billed: DateField[];
  received: DateField[];
  claimAmount: ClaimAmount[];
  /** Every cost entry, whatever its status, also counts as booked. */
  booked: boolean;
  /** Limits the report, and its running balance, to this many recent months. */
  months?: number;
}

const BILLED: DateField[] = ['invoice_date', 'submitted_date', 'period_end', 'claim_date', 'created_at'];

/** The two cash-flow reports, side by side. Both take a claim at what the owner pays: after holdback, with tax. Holdback comes with its release. */
export const CASH_RULES = {
  report: {
    billed: BILLED,
    received: ['paid_date', 'payment_date', ...BILLED],
    claimAmount: ['net_amount', 'total_amount', 'gross_amount', 'claim_amount'],
    booked: true,
  },
  deepDive: {
    billed: [],
    received: ['paid_date', 'invoice_date', 'submitted_date'],
    claimAmount: ['net_amount', 'gross_amount'],
    booked: false,
    months: 12,
  },
} satisfies Record<string, CashRules>;

const withTax = (record: { amount?: Stored; tax_amount?: Stored }) => num(record.amount) + num(record.tax_amount);

type Flows = Record<'inflowPlanned' | 'inflow' | 'outflowPlanned' | 'outflow', number>;

/**
 * The months in which something happened, earliest first, with a running balance. A payment counts in the month in which it
 * was made, whatever became of its document; only one that was marked paid by hand, without any payment, counts by its own dates.
 */
export function cashFlow(
  { claims, settlements: { payments, creditNotes }, releases, costsByMonth, uncostedBills }: CashRecords,
  rules: CashRules,
) {
  const months = new Map<string, Flows>();
  function add(flow: keyof Flows, record: Dated, dates: DateField[], amount: Stored): void {
    const dated = dates.find(field => record[field]);
    if (!dated) return;
    const month = monthKey(record[dated]);
    if (!months.has(month)) months.set(month, { inflowPlanned: 0, inflow: 0, outflowPlanned: 0, outflow: 0 });
    months.get(month)![flow] += num(amount);
  }
  for (const claim of claims) {
    const receipts = entriesOf('claim', claim, payments);
    for (const receipt of receipts) add('inflow', receipt, ['payment_date'], receipt.amount);
    if (!isIssuedClaim(claim)) continue;
    const amount = rules.claimAmount.map(field => claim[field]).find(value => value !== null && value !== undefined);
    const notes = entriesOf('claim', claim, creditNotes);
    add('inflowPlanned', claim, rules.billed, amount);
    if (rules.billed.length > 0) for (const note of notes) add('inflowPlanned', note, ['note_date'], -withTax(note));
    if (!isPaid(claim) || receipts.length > 0) continue;
    for (const { amount: received, note } of markedPayments(amount, claim.paid_date, notes))
      add('inflow', note ?? claim, note ? ['note_date'] : rules.received, received);
  }
  for (const release of ownersReleases(releases)) {
    if (rules.billed.length > 0) add('inflowPlanned', release, ['release_date'], withTax(release));
    add('inflow', release, ['release_date'], withTax(release));
  }
  for (const costs of costsByMonth) {
    if (rules.booked) add('outflowPlanned', costs, ['month'], costs.amount);
    if (isActualCostEntry(costs) && !isDepreciationCost(costs)) add('outflow', costs, ['month'], costs.amount);
  }
  const [paymentsOf, notesOf] = [payments, creditNotes].map(entries => groupBy(entries, entry => num(entry.invoice_id)));
  for (const bill of uncostedBills) {
    const [made, notes] = [paymentsOf.get(bill.id) ?? [], notesOf.get(bill.id) ?? []];
    // Bills count before tax, like the cost entries beside them; their payments include it.
    const due = documentDue('invoice', bill);
    const beforeTax = due > 0 ? num(bill.amount) / due : 1;
    for (const payment of made) add('outflow', payment, ['payment_date'], num(payment.amount) * beforeTax);
    if (!isPaid(bill) || made.length > 0) continue;
    const untaxed = notes.map(note => ({ ...note, tax_amount: 0 }));
    for (const { amount, note } of markedPayments(bill.amount, bill.paid_date, untaxed))
      add('outflow', note ?? bill, note ? ['note_date'] : ['paid_date', 'invoice_date'], amount);
  }

  let balance = 0;
  const rows = [...months]
    .sort(([a], [b]) => (a < b ? -1 : 1))
    .slice(-(rules.months ?? months.size))
    .map(([month, flows]) => {
      const net = flows.inflow - flows.outflow;
      balance += net;
      return { month, ...flows, net, balance };
    });
  const sum = (flow: keyof Flows) => sumOf(rows, row => row[flow]);
  const total = {
    inflowPlanned: sum('inflowPlanned'),
    inflow: sum('inflow'),
    outflowPlanned: sum('outflowPlanned'),
    outflow: sum('outflow'),
    net: balance,
  };
  return { rows, total };
}

export type CashMonth = ReturnType<typeof cashFlow>['rows'][number];
