import type { Columns, Table } from './columns.ts';
import { projectTables, type TableName, tables } from './tables.ts';

/**
 * Defines which rows belong to a project; deletion, duplication and bundles are all derived from this. A row belongs to a project
 * through its `project_id`, or as a child of a row that does.
 */

/** Child tables, and the foreign key column to their parent. */
const PART_OF: Partial<Record<TableName, string>> = {
  estimate_trades: 'estimate_id',
  estimate_assemblies: 'estimate_id',
  estimate_components: 'estimate_id',
  estimate_oh_components: 'estimate_id',
  estimate_revisions: 'estimate_id',
  task_dependencies: 'task_id',
  rfi_files: 'rfi_id',
  drawing_sheets: 'set_id',
  drawing_markups: 'sheet_id',
  drawing_pins: 'sheet_id',
  takeoff_page_scales: 'session_id',
};

/** The table that a foreign key column refers to. A column name means the same table everywhere. */
const TABLE_OF: Record<string, TableName> = {
  project_id: 'projects',
  vendor_id: 'vendors',
  gc_vendor_id: 'vendors',
  estimate_id: 'estimates',
  parent_estimate_id: 'estimates',
  trade_id: 'estimate_trades',
  assembly_id: 'estimate_assemblies',
  base_assembly_id: 'estimate_assemblies',
  template_id: 'trade_templates',
  library_component_id: 'component_library',
  from_line_id: 'masterformat_budget',
  to_line_id: 'masterformat_budget',
  reverses_id: 'budget_transfers',
  cost_entry_id: 'cost_entries',
  co_id: 'change_orders',
  converted_to_co_id: 'change_orders',
  selection_co_id: 'change_orders',
  change_order_id: 'change_orders',
  parent_id: 'schedule_tasks',
  task_id: 'schedule_tasks',
  predecessor_id: 'schedule_tasks',
  claim_id: 'progress_claims',
  invoice_id: 'invoices',
  sub_id: 'subcontractors',
  parent_sub_id: 'subcontractors',
  subcontractor_id: 'subcontractors',
  sub_portal_invite_id: 'sub_portal_invites',
  financing_source_id: 'financing_sources',
  journal_entry_id: 'journal_entries',
  schedule_id: 'draw_schedules',
  pool_id: 'overhead_pools',
  bid_id: 'bid_tracker',
  bid_tracker_id: 'bid_tracker',
  bid_package_id: 'bid_packages',
  po_id: 'purchase_orders',
  procurement_item_id: 'procurement_items',
  goods_receipt_id: 'goods_receipts',
  item_id: 'inventory_items',
  inventory_item_id: 'inventory_items',
  field_log_id: 'field_logs',
  report_id: 'field_reports',
  set_id: 'drawing_sets',
  sheet_id: 'drawing_sheets',
  superseded_by: 'drawing_sheets',
  deficiency_id: 'deficiency_items',
  session_id: 'takeoff_sessions',
  rfi_id: 'rfis',
  meeting_id: 'meeting_minutes',
  permit_id: 'permits',
  warranty_id: 'warranties',
  worker_id: 'workers',
  equipment_id: 'equipment',
  factor_id: 'carbon_factors',
};

export interface Reference {
  column: string;
  /** Undefined for a polymorphic reference, whose table is determined elsewhere. */
  table?: TableName;
  required: boolean;
  /** A text column can describe a numbered row in words instead of naming it, or say nothing of it. */
  inWords: boolean;
}

const declared = (table: TableName): Table<Columns> => tables[table];

const references = new Map(
  (Object.keys(tables) as TableName[]).map(table => [
    table,
    Object.entries(declared(table).columns)
      .filter(([name, column]) => name in TABLE_OF || (name.endsWith('_id') && column.type === 'INTEGER'))
      .map(
        ([name, column]): Reference => ({
          column: name,
          table: TABLE_OF[name],
          required: column.notNull || PART_OF[table] === name,
          inWords: column.type === 'TEXT' && TABLE_OF[name] !== undefined && tables[TABLE_OF[name]].numbered,
        }),
      ),
  ]),
);
export const referencesOf = (table: TableName): Reference[] => references.get(table)!;

/** Columns that hold a file path. */
export const filePathsOf = (table: TableName) => Object.keys(declared(table).columns).filter(name => name.endsWith('_path'));

/** Every table whose rows belong to a project, parents before children. */
export const belongingTables: TableName[] = [...projectTables, ...(Object.keys(PART_OF) as TableName[])];

/** The SQL condition for the rows of a table that belong to the project `@project`. */
export function belongs(table: TableName): string {
  const column = PART_OF[table];
  if (!column) return 'project_id = @project';
  const whole = TABLE_OF[column]!;
  return `${column} in (select id from ${whole} where ${belongs(whole)})`;
}
