import type { estimating } from '../../contract/estimating.ts';
import type { Handlers, Id, Saved } from '../../contract/operation.ts';
import { num } from '../../rules/values/values.ts';
import type { Row } from '../../schema/tables.ts';
import { inTransaction } from '../core/database.ts';
import { insertChildren, loadEstimateTree, writeHead } from './tree.ts';

/** A copy is a bid of its own: that its source was converted does not make it the contract. */
const NOT_CONVERTED = { converted_to_contract_at: null, contract_baseline_amount: null };

/** Copies an estimate with its whole tree as a new draft. Returns the new id and the fields from `changesTo`. */
function copyEstimate<Changes extends Saved<'estimates'>>(sourceId: Id, changesTo: (source: Row<'estimates'>) => Changes) {
  return inTransaction(() => {
    const source = loadEstimateTree(sourceId);
    if (!source) return undefined;
    const changes = changesTo(source);
    const now = new Date().toISOString();
    const id = writeHead({ ...source, ...NOT_CONVERTED, ...changes, id: null, status: 'Draft', created_at: now, updated_at: now });
    insertChildren(id, source);
    return { ...changes, id };
  });
}

/** "Tower" becomes "Tower R2", and that "Tower R3". */
function cloneName(name: string): string {
  const [, stem = name.trimEnd(), number = 1] = /^(.*)\sR(\d+)$/is.exec(name.trimEnd()) ?? [];
  return `${stem.trimEnd()} R${Number(number) + 1}`;
}

export const estimateCopies: Handlers<typeof estimating, 'cloneEstimate' | 'createRevision'> = {
  cloneEstimate(id) {
    const clone = copyEstimate(id, ({ name }) => ({ name: cloneName(name), estimate_number: '', version: 'Rev 1', revision_no: 1 }));
    return clone && { id: clone.id, name: clone.name };
  },
  createRevision: id =>
    copyEstimate(id, source => {
      const revision_no = (Math.trunc(num(source.revision_no)) || 1) + 1;
      return { name: source.name.replace(/\s*\(Rev \d+\)\s*$/, ''), version: `Rev ${revision_no}`, revision_no };
    }),
};
