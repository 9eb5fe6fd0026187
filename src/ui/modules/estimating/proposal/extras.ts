import { useMemo } from 'react';
import type { Id } from '../../../../contract/operation.ts';
import type { Estimate } from '../../../../rules/estimating/tree.ts';
import { stored, useStored } from '../../../kit/index.ts';
import { type DocumentExtras, NO_EXTRAS } from './rules.ts';

/**
 * The document extras exist on this computer only, by the estimate's id. In another company's database, or after a restored backup, another
 * estimate can have that id, so they also name the time when theirs was created. Older versions stored no time.
 */
type StoredExtras = Partial<DocumentExtras> & { created_at?: string | null };

const keyOf = (id: Id | null) => `hbk.proposalDocs.${id ?? 'none'}`;

export function useExtras({ id, created_at }: Estimate): [DocumentExtras, (extras: DocumentExtras) => void] {
  const [kept, keep] = useStored<StoredExtras>(keyOf(id), {});
  const extras = useMemo(() => {
    const { created_at: of, ...own } = kept;
    return of === created_at || (id && !of) ? { ...NO_EXTRAS, ...own } : NO_EXTRAS;
  }, [kept, id, created_at]);
  return [extras, changed => keep({ ...changed, created_at })];
}

/** Call when a new estimate gets its id: what was typed before stays with it. */
export function keepExtrasOfNew({ created_at }: Estimate, id: Id): void {
  const typed = stored.get<StoredExtras>(keyOf(null), {});
  if (typed.created_at === created_at) stored.set(keyOf(id), typed);
}
