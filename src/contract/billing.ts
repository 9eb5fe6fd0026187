import type { Row } from '../schema/tables.ts';
import { alias, type Id, read, records, type Saved, write } from './operation.ts';

export interface Settlements {
  payments: Row<'payments'>[];
  creditNotes: Row<'credit_notes'>[];
  /** The books-lock date; empty while the books are open. */
  lockedThrough: string;
}

type StatementChangeOrder = Pick<Row<'change_orders'>, 'co_number' | 'type' | 'description' | 'co_value' | 'status' | 'submitted_date'>;
type StatementClaim = Pick<
  Row<'progress_claims'>,
  'claim_number' | 'period_end' | 'gross_amount' | 'tax_amount' | 'holdback_amount' | 'net_amount' | 'paid_date' | 'status'
>;

/** Of the claims, only the live ones are listed and counted. */
export interface OwnerStatement {
  project: Row<'projects'>;
  originalContract: number;
  cos: { all: StatementChangeOrder[]; approved: StatementChangeOrder[]; approvedTotal: number };
  revisedContract: number;
  claims: StatementClaim[];
  /** Before tax. */
  billed: number;
  holdbackHeld: number;
  holdbackReleased: number;
  paid: number;
  balance: number;
  asOf: string;
}

export type AgingKey = 'current' | 'd1_30' | 'd31_60' | 'd61_90' | 'd90plus';

export type ReceivableClaim = Pick<
  Row<'progress_claims'>,
  | 'id'
  | 'project_id'
  | 'claim_number'
  | 'gross_amount'
  | 'holdback_amount'
  | 'net_amount'
  | 'gc_holdback_held'
  | 'submitted_date'
  | 'approved_date'
  | 'paid_date'
  | 'due_date'
  | 'terms_days'
  | 'status'
  | 'gc_vendor_id'
> & {
  project_name: string | null;
  client_name: string | null;
  gc_name: string | null;
  /** What is still owed after receipts and credit notes. */
  outstanding: number;
};

export interface Receivables {
  buckets: Record<AgingKey, { label: string; count: number; total: number }>;
  totalOutstanding: number;
  asOf: string;
  claimCount: number;
  claims: ReceivableClaim[];
}

export interface PaymentScorecard {
  gc_vendor_id: Id;
  gc_name: string | null;
  claims: number;
  totalDays: number;
  onTime: number;
  totalBilled: number;
  avgDaysToPay: number;
  onTimePct: number;
  grade: 'A' | 'B' | 'C' | 'D';
}

export interface Contract {
  /** Before GST/HST, with the approved change orders. */
  value: number;
  changeOrders: number;
  /** It has a price and was awarded, converted, signed or billed. From then on, no push of an estimate to the budget changes it. */
  isAgreed: boolean;
}

const claims = {
  /** The bill-to name is the project's present client. */
  getProgressClaims: read<(project: Id) => Row<'progress_claims'>[]>(),
};
const invoices = records('invoices', {
  list: 'getInvoices',
  save: 'saveInvoice',
  remove: 'deleteInvoice',
  by: 'project_id',
  order: '-invoice_date',
});

interface EditedLines {
  rows: readonly Saved<'schedule_of_values'>[];
  /** The lines as they were before the edit. The line of a change order is removed only when it is among them. */
  loaded?: readonly Saved<'schedule_of_values'>[];
}

/** All lines of a project, in place of those it has. */
export interface ScheduleOfValues extends EditedLines {
  project_id: Id;
}

export interface BilledLines extends Required<EditedLines> {
  /** The holdback and tax of the stored claim as it was opened. If they have changed since, the save is refused. */
  terms?: Pick<Saved<'progress_claims'>, 'holdback_amount' | 'tax_override' | 'tax_excluded'>;
}

export const billing = {
  getContract: read<(project: Id) => Contract>(),
  ...claims,
  /** With the lines that it bills, when they were edited: the schedule of values and the later claims follow them. */
  saveProgressClaim: write<(claim: Saved<'progress_claims'>, lines?: BilledLines) => { id: Id }>(),
  getSOV: read<(project: Id) => Row<'schedule_of_values'>[]>(),
  saveSOV: write<(lines: Saved<'schedule_of_values'> | ScheduleOfValues) => { id: Id } | { id: Id }[]>(),
  pushEstimateToSov:
    write<
      (push: { estimate_id: Id; project_id: Id; overhead_pct?: number; profit_pct?: number; replace?: boolean }) => {
        inserted: number;
        total: number;
      }
    >(),
  ...records('progress_claim_documents', {
    list: 'getProgressClaimDocs',
    save: 'saveProgressClaimDoc',
    remove: 'deleteProgressClaimDoc',
    by: 'project_id',
    order: '-claim_number',
  }),

  ...invoices,
  savePayment: write<(payment: Saved<'payments'>) => { id: Id }>(),
  deletePayment: write<(id: Id) => { id: Id }>(),
  saveCreditNote: write<(note: Saved<'credit_notes'>) => { id: Id }>(),
  deleteCreditNote: write<(id: Id) => { id: Id }>(),
  getSettlements: read<(project: Id) => Settlements>(),
  getReceivablesFromGc: read<() => Receivables>(),

  // No screen calls these.
  getARClaims: alias('getProgressClaims', claims.getProgressClaims),
  reviewProgressClaim:
    write<(review: { claimId: Id; reviewer?: string; notes?: string; deductions?: number }) => { id: Id; status: 'reviewed' }>(),
  approveProgressClaim: write<(approval: { claimId: Id; approver?: string }) => { id: Id; status: 'approved' }>(),
  /** Raises the contract value of every project that lags behind its latest estimate. */
  repairProjectContractValues:
    write<() => { updated: number; projects: { project_id: Id; old_value: number | null; new_value: number; name: string }[] }>(),
  getOwnerStatement: read<(project: Id) => OwnerStatement | null>(),
  getAPInvoices: alias('getInvoices', invoices.getInvoices),
  ...records('payments', { list: 'getPayments', by: 'project_id', order: '-payment_date' }),
  getGcPaymentScorecard: read<() => { scorecards: PaymentScorecard[] }>(),
};
