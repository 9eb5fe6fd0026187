import type { BudgetLine } from '../../../contract/cost.ts';
import type { Id } from '../../../contract/operation.ts';
import type { Row } from '../../../schema/tables.ts';
import type { Project } from '../../kit/index.ts';
import type { useProjectFinancials } from '../../shared/cost/financials.ts';

export type CostEntry = Row<'cost_entries'>;
export type ChangeOrder = Row<'change_orders'>;
export type Financials = ReturnType<typeof useProjectFinancials>;

/** The open dialog. A `scope` is that of the new record. */
export type Dialog =
  | { kind: 'entry' | 'committed'; entry?: CostEntry; scope?: string }
  | { kind: 'uploaded-entries'; entries: Partial<CostEntry>[] }
  | { kind: 'change-order'; changeOrder?: ChangeOrder; scope?: string }
  | { kind: 'add-trade'; scope?: string }
  | { kind: 'line'; line: BudgetLine }
  | { kind: 'division' | 'transfers' | 'print' };

/** What the tabs can ask of the screen. It is the context of their tables, and stays the same object while the project does. */
export interface Commands {
  projectId: Id;
  open(dialog: Dialog): void;
}

export interface TabProps {
  financials: Financials;
  commands: Commands;
}

export interface DialogProps {
  project: Project;
  budget: readonly BudgetLine[];
  onClose: () => void;
}
