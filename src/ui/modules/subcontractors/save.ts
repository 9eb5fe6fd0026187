import type { Answer, Id } from '../../../contract/operation.ts';
import { sameText } from '../../../rules/values/text.ts';
import { api } from '../../api.ts';
import { knownCompanies } from '../../kit/data/companies.ts';
import { choose, dataOf } from '../../kit/index.ts';
import { formerDetails, type Subcontractor } from './rules.ts';

/**
 * Asks about the details of the former company that are left when a subcontract goes to another one: its clearance would count for the
 * new company, and requests for certificates would go to its address.
 */
export async function saveSubcontractor(changes: Subcontractor): Promise<Answer<{ id: Id }>> {
  const { id, project_id, company_name } = changes;
  if (!id || !project_id || !company_name) return api.saveSubcontractor(changes);
  const [subcontractors, vendors, contacts] = await Promise.all([
    dataOf(api.getSubcontractors(project_id)),
    dataOf(api.getVendors()),
    dataOf(api.getContacts(project_id)),
  ]);
  const before = subcontractors.find(sub => sub.id === id);
  const company = knownCompanies({ vendors, subcontractors, contacts }).find(({ name }) => sameText(name, company_name));
  const former = before && !sameText(before.company_name, company_name) ? formerDetails(before, changes, company) : {};
  if (Object.keys(former).length === 0) return api.saveSubcontractor(changes);
  const replace = await choose({
    title: `Replace the details of ${before!.company_name}?`,
    message: `Contact, WSIB or insurance details of ${before!.company_name} are still in this subcontract. Replace them by those of ${company_name}, and empty what your lists do not say of it? Keep them if you only corrected the name.`,
    confirmLabel: 'Replace',
    cancelLabel: 'Keep',
    ignoresEnter: true,
  });
  if (replace === undefined) return { success: false, error: 'cancelled' };
  return api.saveSubcontractor(replace ? { ...changes, ...former } : changes);
}
