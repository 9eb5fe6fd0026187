import type { contracts } from '../../contract/contracts.ts';
import type { Handlers } from '../../contract/operation.ts';
import { rowById } from '../core/database.ts';
import { saving } from '../core/records.ts';

const cut = (text: unknown, length: number) => String(text ?? '').slice(0, length);

export const contractLibrary: Handlers<typeof contracts> = {
  getContractTemplate: id => rowById('contract_templates', id),

  /** Texts that are too long are cut, not refused. */
  saveContractClause(clause) {
    const title = cut(clause?.title?.trim(), 200);
    if (!title) throw new Error('title required');
    return saving('contract_clauses')({
      id: clause.id,
      title,
      category: cut(clause.category || 'General', 80),
      body: cut(clause.body, 20_000),
    });
  },
};
