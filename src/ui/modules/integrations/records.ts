import { clientOf } from '../../../rules/projects/projects.ts';
import { groupBy } from '../../../rules/values/values.ts';
import { api } from '../../api.ts';
import { dataOf, type Project } from '../../kit/index.ts';
import { exportedCommitments } from '../../shared/accounting/exports/procore.ts';
import { type Contact, exportedBills, exportedClaims } from '../../shared/accounting/exports/records.ts';

/**
 * Reads the records to export for the selected projects. A failed read ends the export: a file that silently lacks a project would be
 * taken for complete.
 */
export type Loader<Item> = (projects: readonly Project[]) => Promise<Item[]>;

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

export const loadVendors: Loader<Contact> = () => dataOf(api.getVendors());

export const loadClaims = eachProject(async project =>
  exportedClaims(await dataOf(api.getProgressClaims(project.id))).map(claim => ({
    ...claim,
    project_name: project.name,
    client_name: clientOf(project),
  })),
);

export const loadBills = eachProject(async project =>
  exportedBills(await dataOf(api.getInvoices(project.id))).map(bill => ({ ...bill, project_name: project.name })),
);

export const loadCommitments = eachProject(async ({ id }) =>
  exportedCommitments(await dataOf(api.getSubcontractors(id)), await dataOf(api.getPurchaseOrders(id))),
);

export const loadSubmittals = eachProject(({ id }) => dataOf(api.getSubmittals(id)));
