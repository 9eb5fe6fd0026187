/** The rows of the unit price sheet, and its bulk adjustment. */
import type { TradeTotals } from '../../../../rules/estimating/calculation.ts';
import type { ComponentLine } from '../../../../rules/estimating/lines.ts';
import type { Assembly, Component } from '../../../../rules/estimating/tree.ts';
import { normalized, num, sumOf } from '../../../../rules/values/values.ts';
import { type Edit, patchRows } from '../edits.ts';

export interface ListedAssembly {
  assembly: Assembly;
  lines: ComponentLine[];
}

/** While a filter is typed, an assembly without a matching line is left out. */
export function listedAssemblies(scope: TradeTotals | undefined, filter: string): ListedAssembly[] {
  const text = normalized(filter);
  if (!scope || !text) return scope?.assemblies ?? [];
  return scope.assemblies
    .map(({ assembly, lines }) => ({ assembly, lines: lines.filter(({ component }) => normalized(component.name).includes(text)) }))
    .filter(({ lines }) => lines.length > 0);
}

export type PriceRow = { key: string } & (
  | { kind: 'head'; assembly: Assembly; count: number }
  | { kind: 'line' | 'strip'; component: Component }
  | { kind: 'total'; labour: number; material: number }
);

/** `savingKey` is the line under which the "Save to Rate Library" strip is open. */
export function priceRows(listed: readonly ListedAssembly[], folded: ReadonlySet<string>, savingKey?: string): PriceRow[] {
  const rows: PriceRow[] = [];
  for (const { assembly, lines } of listed) {
    rows.push({ kind: 'head', key: assembly.client_id, assembly, count: lines.length });
    if (folded.has(assembly.client_id)) continue;
    for (const { component } of lines) {
      rows.push({ kind: 'line', key: component.client_id, component });
      if (component.client_id === savingKey) rows.push({ kind: 'strip', key: `strip ${savingKey}`, component });
    }
    if (num(assembly.primary_qty) > 0 || lines.some(line => line.effectiveQty > 0 || line.component.qty_inherits)) {
      const [labour, material] = [sumOf(lines, line => line.labourTotal), sumOf(lines, line => line.materialTotal)];
      rows.push({ kind: 'total', key: `total ${assembly.client_id}`, labour, material });
    }
  }
  return rows;
}

export const BULK_TARGETS = {
  Labour: ['labour_rate'],
  Material: ['material_rate'],
  Both: ['labour_rate', 'material_rate'],
} as const;

export type BulkTarget = keyof typeof BULK_TARGETS;

/** Rates are not rounded, only freed of floating-point noise. None falls below 0, but a credit stays a credit. */
export function adjustRates(listed: readonly ListedAssembly[], percent: number, target: BulkTarget): Edit {
  const keys = new Set(listed.flatMap(({ lines }) => lines.map(line => line.component.client_id)));
  const factor = Math.max(0, 1 + percent / 100);
  const adjusted = (rate: unknown) => Number((num(rate) * factor).toPrecision(14));
  return patchRows('components', line =>
    keys.has(line.client_id) ? Object.fromEntries(BULK_TARGETS[target].map(field => [field, adjusted(line[field])])) : undefined,
  );
}
