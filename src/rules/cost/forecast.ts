import { approvedCoTotal, type ChangeOrderFields, coValue } from '../changes/change-orders.ts';
import { elapsedFraction } from '../values/dates.ts';
import { isActualCostEntry, isApprovedCo } from '../values/statuses.ts';
import { groupBy, num, type Stored, scopeKey, sumByKey, sumOf } from '../values/values.ts';
import { type CostFields, takeOnce } from './costs.ts';
import { divisionFinder, divisionKey, index, type PlannedLine, scopeProgress, scopeShare } from './earned-value.ts';

/** `cpi`: extrapolates the cost so far. `remaining`: the remaining work costs what was planned. `combined`: it costs at the rate so far. */
export type EacMethod = 'cpi' | 'remaining' | 'combined';

/** The estimate at completion of a line or scope. Earned value is capped at the budget. */
export function eacForMethod({
  liveAC,
  divEV,
  bac = 0,
  eacMethod,
  fallback,
}: {
  liveAC: number;
  divEV?: number;
  bac?: number;
  eacMethod: EacMethod;
  fallback?: number | null;
}): { eac: number; cpi: number | null } {
  const ev = Math.min(Math.max(0, divEV ?? 0), bac);
  const cpi = index(ev, liveAC);
  if (!cpi) return { eac: liveAC > 0 ? Math.max(liveAC, bac) : fallback || bac, cpi: null };
  if (eacMethod === 'cpi') return { eac: bac / cpi, cpi };
  return { eac: liveAC + (bac - ev) / (eacMethod === 'remaining' ? 1 : cpi), cpi };
}

const text = (value: Stored): string => String(value ?? '');

/** Planned value of a scope: typed on its lines, else by their dates, else its part of the project's. */
function plannedOfScope(lines: readonly PlannedLine[], revised: number, pvRatio: number, now: Date) {
  const typed = lines.filter(line => text(line.planned_to_date) !== '');
  if (typed.length > 0) return { pvTotal: sumOf(typed, line => num(line.planned_to_date)), pvSource: 'manual' as const };
  const elapsed = (line: PlannedLine) => elapsedFraction(text(line.start_date), text(line.end_date), now);
  const dated = lines.filter(line => elapsed(line) !== null);
  if (dated.length > 0) return { pvTotal: revised * scopeShare(lines, line => elapsed(line) ?? 0), pvSource: 'dates' as const };
  return pvRatio > 0 ? { pvTotal: revised * pvRatio, pvSource: 'project' as const } : { pvTotal: 0, pvSource: 'none' as const };
}

/**
 * The forecast of every scope of the budget and its totals. A scope costs what its own entries say; one without any
 * takes the entries of its divisions that name no scope of the budget, so that no entry counts twice.
 */
export function forecastByScope(
  lines: readonly PlannedLine[],
  records: { costEntries: readonly CostFields[]; changeOrders: readonly (ChangeOrderFields & { scope?: Stored })[] },
  eacMethod: EacMethod,
  pvRatio: number,
  now: Date,
) {
  const scopes = groupBy(lines, line => scopeKey(line.scope));
  const entries = records.costEntries.filter(isActualCostEntry);
  const ownScope = (entry: CostFields) => scopeKey(entry.scope) !== '' && scopes.has(scopeKey(entry.scope));
  const amount = (entry: CostFields) => num(entry.amount);
  const ofScope = sumByKey(entries.filter(ownScope), entry => scopeKey(entry.scope), amount);
  const ofDivision = takeOnce(
    sumByKey(
      entries.filter(entry => !ownScope(entry)),
      divisionFinder(lines),
      amount,
    ),
  );
  const approved = records.changeOrders.filter(isApprovedCo);
  const changed = sumByKey(approved, co => scopeKey(co.scope), coValue);

  const rows = [...scopes].map(([key, scopeLines]) => {
    const origTotal = sumOf(scopeLines, line => num(line.original_budget));
    const trTotal = sumOf(scopeLines, line => num(line.transfer_adj));
    const coTotal = changed.get(key) ?? 0;
    const revisedTotal = origTotal + trTotal + coTotal;
    const own = ofScope.get(key) ?? 0;
    const acTotal = own > 0 ? own : sumOf(scopeLines, line => (divisionKey(line) ? ofDivision(divisionKey(line)) : 0));
    const evTotal = revisedTotal * scopeProgress(scopeLines, revisedTotal);
    const planned = plannedOfScope(scopeLines, revisedTotal, pvRatio, now);
    const fcTotal = eacForMethod({ liveAC: acTotal, divEV: evTotal, bac: revisedTotal, eacMethod, fallback: revisedTotal }).eac;
    const dated = scopeLines.filter(line => elapsedFraction(text(line.start_date), text(line.end_date), now) !== null);
    return {
      key,
      scope: key,
      origTotal,
      trTotal,
      coTotal,
      revisedTotal,
      acTotal,
      evTotal,
      ...planned,
      earliestStart: dated.map(line => text(line.start_date)).sort()[0] ?? null,
      latestEnd:
        dated
          .map(line => text(line.end_date))
          .sort()
          .at(-1) ?? null,
      fcTotal,
      cpi: index(evTotal, acTotal),
      spi: index(evTotal, planned.pvTotal),
      variance: revisedTotal - fcTotal,
    };
  });
  rows.sort((a, b) => Number(!a.key) - Number(!b.key) || a.key.localeCompare(b.key));

  const total = (field: 'origTotal' | 'revisedTotal' | 'acTotal' | 'evTotal' | 'pvTotal' | 'fcTotal') => sumOf(rows, row => row[field]);
  return {
    rows,
    grandOriginal: total('origTotal'),
    grandRevised: total('revisedTotal'),
    grandAC: total('acTotal'),
    grandEV: total('evTotal'),
    grandPV: total('pvTotal'),
    grandFC: total('fcTotal'),
    /** Includes scopes without a budget line. */
    grandCoTotal: approvedCoTotal(approved),
  };
}
