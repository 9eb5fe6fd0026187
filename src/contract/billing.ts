import type { Row } from '../schema/tables.ts';
import { alias, type Id, read, records, type Saved, write } from './operation.ts';

const claims = {
  getProgressClaims: read<(project: Id) => Row<'progress_claims'>[]>({ later: true }),
};
const invoices = records('invoices', {
  list: 'getInvoices',
  save: 'saveInvoice',
  remove: 'deleteInvoice',
  by: 'project_id',
  order: '-invoice_date',
});

export const billing = {
  ...claims,
  getARClaims: alias('getProgressClaims', claims.getProgressClaims),
  saveProgressClaim: write<(claim: Saved<'progress_claims'>) => { id: Id }>({ later: true }),
  reviewProgressClaim: write<(review: { claimId: Id; reviewer?: string; notes?: string; deductions?: number }) => unknown>({ later: true }),
  approveProgressClaim: write<(approval: { claimId: Id; approver?: string }) => unknown>({ later: true }),
  ...records('schedule_of_values', { list: 'getSOV', by: 'project_id', order: 'division_id' }),
  saveSOV:
    write<(lines: Saved<'schedule_of_values'> | { project_id: Id; rows: Saved<'schedule_of_values'>[] }) => { id: Id } | { id: Id }[]>(),
  ...records('progress_claim_documents', {
    list: 'getProgressClaimDocs',
    save: 'saveProgressClaimDoc',
    remove: 'deleteProgressClaimDoc',
    by: 'project_id',
    order: '-claim_number',
  }),
  getOwnerStatement: read<(project: Id) => unknown>({ later: true }),

  ...invoices,
  getAPInvoices: alias('getInvoices', invoices.getInvoices),
  ...records('payments', { list: 'getPayments', by: 'project_id', order: '-payment_date' }),
  savePayment: write<(payment: Saved<'payments'>) => { id: Id }>({ later: true }),
  deletePayment: write<(id: Id) => { id: Id }>({ later: true }),
  saveCreditNote: write<(note: Saved<'credit_notes'>) => { id: Id }>({ later: true }),
  deleteCreditNote: write<(id: Id) => { id: Id }>({ later: true }),
  getSettlements: read<(project: Id) => { payments: Row<'payments'>[]; creditNotes: Row<'credit_notes'>[]; lockedThrough: string }>({
    later: true,
  }),
  getReceivablesFromGc: read<() => unknown>({ later: true }),
  getGcPaymentScorecard: read<() => unknown>({ later: true }),
};
