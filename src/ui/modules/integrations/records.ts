import type { Answer } from '../../../contract/operation.ts';
import { clientOf } from '../../../rules/projects/projects.ts';
import { groupBy } from '../../../rules/values/values.ts';
import { api } from '../../api.ts';
import type { Project } from '../../kit/index.ts';
import { exportedCommitments } from '../../shared/accounting/exports/procore.ts';
import { type Contact, exportedBills, exportedClaims } from '../../shared/accounting/exports/records.ts';

/** Reads the records to export for the selected projects. */
export type Loader<Item> = (projects: readonly Project[]) => Promise<Item[]>;

/** A failed read ends the export: a file that silently lacks a project would be taken for complete. */
async function listOf<Item>(call: Promise<Answer<Item[]>>): Promise<Item[]> {
  const answer = await call;
  if (!answer.success) throw new Error(answer.error);
  return answer.data;
}

const eachProject =
  <Item>(load: (project: Project) => Promise<Item[]>): Loader<Item> =>
  async projects => {
    const lists: Item[][] = [];
    for (const project of projects) lists.push(await load(project));
    return lists.flat();
  };

/** One for each client; the first of a client's projects gives the address. */
export const loadCustomers: Loader<Contact> = async projects =>
  [...groupBy(projects.filter(clientOf), clientOf)].map(([name, [first]]) => ({
    name,
    address: first.client_address,
    province: first.province,
    notes: `From project: ${first.name}`,
  }));

export const loadVendors: Loader<Contact> = () => listOf(api.getVendors());

export const loadClaims = eachProject(async project =>
  exportedClaims(await listOf(api.getProgressClaims(project.id))).map(claim => ({
    ...claim,
    project_name: project.name,
    client_name: clientOf(project),
  })),
);

export const loadBills = eachProject(async project =>
  exportedBills(await listOf(api.getInvoices(project.id))).map(bill => ({ ...bill, project_name: project.name })),
);

export const loadCommitments = eachProject(async ({ id }) =>
  exportedCommitments(await listOf(api.getSubcontractors(id)), await listOf(api.getPurchaseOrders(id))),
);

export const loadSubmittals = eachProject(({ id }) => listOf(api.getSubmittals(id)));
