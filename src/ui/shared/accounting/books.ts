import { useMemo } from 'react';
import { api } from '../../api.ts';
import { useAppContext, useRead } from '../../kit/index.ts';

const NONE: never[] = [];

/** The records from which the active project's ledger is derived. A list whose read failed keeps its last good rows. */
export function useBooks() {
  const project = useAppContext(context => context.project?.id);
  const reads = [
    useRead(api.getCostEntries, project),
    useRead(api.getProgressClaims, project),
    useRead(api.getInvoices, project),
    useRead(api.getJournalEntries, project),
    useRead(api.getHoldbackReleases, project),
    useRead(api.getSettlements, project),
  ] as const;
  const [{ data: costs }, { data: claims }, { data: bills }, { data: journal }, { data: releases }, { data: settlements }] = reads;
  const records = useMemo(
    () => ({
      costEntries: costs ?? NONE,
      arClaims: claims ?? NONE,
      apInvoices: bills ?? NONE,
      journalEntries: journal ?? NONE,
      holdbackReleases: releases ?? NONE,
      payments: settlements?.payments ?? NONE,
      creditNotes: settlements?.creditNotes ?? NONE,
    }),
    [costs, claims, bills, journal, releases, settlements],
  );
  const errors = reads.flatMap(read => read.error ?? []);
  const isRead = reads.every(read => read.data);
  return {
    records,
    lockedThrough: settlements?.lockedThrough ?? '',
    loading: reads.some(read => read.loading),
    /** Every list has been read at least once. */
    isRead,
    /** Every list is there and up to date: fit to be printed, exported or reconciled. */
    complete: isRead && errors.length === 0,
    errors,
  };
}

export type BookRecords = ReturnType<typeof useBooks>['records'];
