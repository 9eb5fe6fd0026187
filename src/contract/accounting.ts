import type { Declined } from './backup.ts';
import { type Id, read, records, type Saved, write } from './operation.ts';

/** A ledger entry that appears on a bank statement. */
export interface ClearedItem {
  key: string;
  date: string;
  description: string;
  amount: number;
}

export interface GstHstPeriod {
  /** By default the first day of this quarter. */
  fromDate?: string;
  /** By default today. */
  toDate?: string;
  projectId?: Id | null;
  accountingBasis?: 'cash' | 'accrual';
}

export interface GstHstFigures {
  outputTax: number;
  outputNetSales: number;
  claimCount: number;
  inputTax: number;
  inputNetCost: number;
  /** Cost entries and vendor bills together. */
  costEntryCount: number;
  netOwing: number;
}

export interface GstHstReconciliation extends Required<GstHstPeriod> {
  /** Only months with a document; `period` is YYYY-MM. */
  months: (GstHstFigures & { period: string })[];
  totals: GstHstFigures;
}

export interface T5018Filing {
  /** First and last day of the reporting period. */
  start: string;
  end: string;
  reportYear: string;
  filerBn15: string;
}

export interface T5018Preview {
  payeeCount: number;
  /** `number` is the recipient's business number, or the mask of a SIN. */
  slips: { recipient: string; type: string; number: string; amount: number }[];
  totalAmount: number;
  /** The return can only be saved without errors. */
  errors: string[];
  warnings: string[];
}

type SavedFile = { ok: true; filePath: string; sizeBytes: number } | Declined;

export const accounting = {
  setBooksLock: write<(date: string) => { lockedThrough: string }>({ channel: 'books:set-lock' }),
  ...records('bank_reconciliations', { list: 'getBankRecs', by: 'project_id', order: '-statement_date, -id' }),
  saveBankRec:
    write<
      (reconciliation: Omit<Saved<'bank_reconciliations'>, 'cleared_items'> & { cleared_items?: ClearedItem[] }) => {
        id: Id;
        status: 'draft' | 'completed';
      }
    >(),
  deleteBankRec: write<(reconciliation: { project_id: Id; id: Id }) => { deleted: Id }>(),
  getGstHstReconciliation: read<(period?: GstHstPeriod) => GstHstReconciliation>(),
  getT5018Return: read<(filing: T5018Filing) => T5018Preview>({ channel: 't5018:get-return' }),
  /** Counts as a write so that a role that may only read cannot get at the SINs in the file. */
  saveT5018Return: write.bare<(filing: T5018Filing) => SavedFile>({ channel: 't5018:save-return' }),

  ...records('journal_entries', {
    list: 'getJournalEntries',
    save: 'saveJournalEntry',
    remove: 'deleteJournalEntry',
    by: 'project_id',
    order: '-entry_date, -id',
  }),
  ...records('assets', { list: 'getAssets', save: 'saveAsset', remove: 'deleteAsset', by: 'project_id', order: '-purchase_date, -id' }),
  postMonthlyDepreciation: write<(project: Id) => { month: string; journalEntries: number; costEntries: number }>(),
  ...records('overhead_pools', { list: 'getOverheadPools', save: 'saveOverheadPool', order: 'name' }),
  deleteOverheadPool: write<(id: Id) => { id: Id }>(),
  ...records('overhead_allocations', { list: 'getOverheadAllocations', by: 'project_id', order: '-allocated_at', all: {} }),
  saveOverheadAllocation: write<(allocation: Saved<'overhead_allocations'> & { auto_post?: boolean | number }) => { id: Id }>(),
  deleteOverheadAllocation: write<(id: Id) => { id: Id }>(),

  // No screen calls these.
  getBooksLock: read<() => { lockedThrough: string }>({ channel: 'books:get-lock' }),
  t5018SaveXml: read.bare<(file: { xml: string; suggestedName?: string }) => SavedFile>({ channel: 't5018:save-xml' }),
  ...records('fx_rates', { list: 'getFxRates', save: 'saveFxRate', remove: 'deleteFxRate', order: '-rate_date' }),
};
