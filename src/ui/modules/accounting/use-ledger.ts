import { useMemo } from 'react';
import { buildProjectLedger } from '../../../rules/accounting/ledger.ts';
import { useBooks } from '../../shared/accounting/books.ts';

/** The active project's ledger lines, derived again whenever one of their records changes. */
export function useLedger() {
  const books = useBooks();
  const { loading, records } = books;
  const lines = useMemo(() => (loading ? [] : buildProjectLedger(records)), [loading, records]);
  return { ...books, lines };
}
