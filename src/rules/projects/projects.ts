import { isChangeOrderLine } from '../changes/change-orders.ts';
import { subtractMoney, sumMoney } from '../values/money.ts';
import { num, type Stored, trimmed } from '../values/values.ts';

interface ProjectFields {
  client?: Stored;
  client_name?: Stored;
  address?: Stored;
  location?: Stored;
  province?: Stored;
  trade_type?: Stored;
  type?: Stored;
  contract_value?: Stored;
  contract_baseline_amount?: Stored;
}

type Project = ProjectFields | null | undefined;

type ScheduleLine = Parameters<typeof isChangeOrderLine>[0] & { scheduled_value?: Stored };

const first = (...values: Stored[]): string => values.map(trimmed).find(value => value) ?? '';

/**
 * The price that was signed. The contract value has grown by the approved change orders since. Without any price it is what the
 * schedule of values adds up to. A caller that adds the change orders passes their total, so that they count once.
 */
export function contractPriceOf(project: Project, approvedChanges?: number, schedule: readonly ScheduleLine[] = []): number {
  const baseline = num(project?.contract_baseline_amount, null);
  const contractValue = num(project?.contract_value);
  const lines = baseline === null && !approvedChanges ? schedule : schedule.filter(line => !isChangeOrderLine(line));
  const scheduled = sumMoney(lines.map(line => line.scheduled_value));
  // Change orders were approved before any price was typed: the contract value may consist of them alone, withdrawn ones included.
  if (baseline === 0) return scheduled || subtractMoney(contractValue, approvedChanges ?? contractValue);
  return baseline || contractValue || scheduled;
}

export const clientOf = (project: Project): string => first(project?.client_name, project?.client);

/** What is built. The older `type` counts only without any `trade_type`: no screen writes it, and it says "Cladding" for every project. */
export const tradeOf = (project: Project): string => first(project?.trade_type ?? project?.type);

/** Where the site is. */
export const addressOf = (project: Project): string => first(project?.address, project?.location);

/** The code whose law and taxes apply: a province, or in the United States a state. */
export const provinceOf = (project: Project, market: unknown = 'CA'): string => first(project?.province, market === 'US' ? 'TX' : 'ON');
