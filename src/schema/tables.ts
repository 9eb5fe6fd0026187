/*
 * Merges the table groups into one object, from which the table names, the row types and the list
 * of project tables are derived. Spreading keeps the order of the groups and of the tables within
 * them, and projectTables inherits it. If two groups used the same table name, the later
 * definition would replace the earlier one. A table counts as a project's when it has a project_id
 * column, so one that hangs on a project only through a parent, such as drawing_sheets through its
 * set, is not in that list.
 */
import type { RowOf } from './columns.ts';
import { accounting } from './tables/accounting.ts';
import { accounts } from './tables/accounts.ts';
import { bids } from './tables/bids.ts';
import { billing } from './tables/billing.ts';
import { changes } from './tables/changes.ts';
import { client } from './tables/client.ts';
import { closeout } from './tables/closeout.ts';
import { contracts } from './tables/contracts.ts';
import { cost } from './tables/cost.ts';
import { documents } from './tables/documents.ts';
import { drawings } from './tables/drawings.ts';
import { equipment } from './tables/equipment.ts';
import { estimating } from './tables/estimating.ts';
import { estimatingLibrary } from './tables/estimating-library.ts';
import { financing } from './tables/financing.ts';
import { holdback } from './tables/holdback.ts';
import { insurance } from './tables/insurance.ts';
import { labour } from './tables/labour.ts';
import { mail } from './tables/mail.ts';
import { projects } from './tables/projects.ts';
import { proposals } from './tables/proposals.ts';
import { purchasing } from './tables/purchasing.ts';
import { quality } from './tables/quality.ts';
import { safety } from './tables/safety.ts';
import { schedule } from './tables/schedule.ts';
import { settings } from './tables/settings.ts';
import { site } from './tables/site.ts';
import { sustainability } from './tables/sustainability.ts';
import { upkeep } from './tables/upkeep.ts';
import { vendors } from './tables/vendors.ts';

/** Every table of the company database, in its final form. A project is copied in this order, so parents stand before their children. */
export const tables = {
  ...projects,
  ...settings,
  ...accounts,
  ...estimating,
  ...estimatingLibrary,
  ...cost,
  ...changes,
  ...schedule,
  ...billing,
  ...holdback,
  ...accounting,
  ...financing,
  ...bids,
  ...proposals,
  ...contracts,
  ...vendors,
  ...purchasing,
  ...insurance,
  ...drawings,
  ...documents,
  ...mail,
  ...site,
  ...safety,
  ...quality,
  ...labour,
  ...equipment,
  ...closeout,
  ...client,
  ...sustainability,
  ...upkeep,
};

/**
 * A union of the literal table names, so a misspelt name fails to compile.
 */
export type TableName = keyof typeof tables;
/**
 * Row types are computed from the declarations, so a changed column changes the type of its rows
 * without a second edit.
 */
export type Row<Name extends TableName> = RowOf<(typeof tables)[Name]>;

/**
 * Tables whose rows belong to a project: they are deleted, exported and imported with it. Its log entries and its bid
 * are not.
 */
export const projectTables = (Object.keys(tables) as TableName[]).filter(
  name => 'project_id' in tables[name].columns && name !== 'audit_log' && name !== 'bid_tracker',
);
