import type { Row } from '../../schema/tables.ts';
import { OWN_MACHINES } from '../cost/costs.ts';
import { num } from '../values/values.ts';

type Allocation = Partial<Row<'equipment_allocations'>>;
type Unit = Pick<Row<'equipment'>, 'name' | 'hourly_rate' | 'daily_rate'>;

/** Cuts off floating-point noise: 2.5 × 33.33 falls just short of 83.325, and Cost Control would show it a cent lower. */
const product = (quantity: unknown, rate: unknown): number => Number((num(quantity) * num(rate)).toPrecision(15));

/** Not rounded to cents: 2.5 hours at 33.33 cost 83.325. A unit that is gone costs nothing. */
export function allocationCost(allocation: Allocation, unit: Unit | undefined): number {
  if (!unit) return 0;
  if (allocation.alloc_type === 'hourly') return product(allocation.hours, unit.hourly_rate);
  if (allocation.alloc_type === 'daily') return product(allocation.days, unit.daily_rate);
  return num(allocation.flat_cost);
}

/** "8h", "1.5d"; none for a flat charge. */
export function allocationQuantity({ alloc_type, hours, days }: Allocation): string | undefined {
  if (alloc_type === 'hourly') return `${num(hours)}h`;
  return alloc_type === 'daily' ? `${num(days)}d` : undefined;
}

/** What an allocation charges its project; none when it does not post or costs nothing. */
export function allocationCostEntry(allocation: Allocation, unit: Unit | undefined) {
  const amount = allocationCost(allocation, unit);
  if (!unit || !allocation.auto_post_cost || !allocation.project_id || amount <= 0) return undefined;
  return {
    project_id: allocation.project_id,
    entry_date: allocation.date,
    scope: allocation.scope || 'Equipment',
    description: `Equipment: ${unit.name} — ${allocationQuantity(allocation) ?? 'Flat'}`,
    vendor: OWN_MACHINES,
    category: 'equipment',
    amount,
    status: 'approved',
    notes: allocation.notes || `Operator: ${allocation.operator || 'N/A'}`,
  };
}

/** The quantity that the description of a posted cost names; none when somebody has rewritten it in Cost Control. */
export const postedQuantity = (cost: Partial<Row<'cost_entries'>> | undefined): string | undefined =>
  / — ([\d.]+[hd]|Flat)$/.exec(cost?.description ?? '')?.[1];
