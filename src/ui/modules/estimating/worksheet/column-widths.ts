import { useMemo, useRef } from 'react';
import type { TradeTotals } from '../../../../rules/estimating/calculation.ts';
import type { ComponentLine } from '../../../../rules/estimating/lines.ts';
import { num } from '../../../../rules/values/values.ts';

/** Pixels of a digit in the worksheet's type; a comma or a point takes half. */
const DIGIT = 7;

// Calculated without formatting the number: this runs for every line at every keystroke.
const wholeDigits = (value: number) => Math.floor(Math.log10(Math.max(1, Math.abs(value)))) + 1;

function decimalsOf(value: number): number {
  const thousandths = Math.round(value * 1000);
  return thousandths % 10 ? 3 : thousandths % 100 ? 2 : thousandths % 1000 ? 1 : 0;
}

/** With thousands separators. */
function moneyWidth(value: number, decimals = 2): number {
  const digits = wholeDigits(value);
  return (digits + decimals + Math.ceil(digits / 3) / 2) * DIGIT;
}

const rateWidth = (rate: number) => moneyWidth(rate, Math.max(2, decimalsOf(rate)));

/** Without thousands separators. */
function plainWidth(value: number): number {
  const decimals = decimalsOf(value);
  return (Number(value < 0) + wholeDigits(value) + (decimals && decimals + 0.5)) * DIGIT;
}

/** The widest figures of a scope's columns: amounts as such, the others in pixels. */
const noFigures = () => ({
  qty: 0,
  labourWastage: 0,
  materialWastage: 0,
  labourRate: 0,
  materialRate: 0,
  labour: 0,
  material: 0,
  total: 0,
});

function widen(widest: ReturnType<typeof noFigures>, { component, effectiveQty, labourTotal, materialTotal, total }: ComponentLine): void {
  widest.qty = Math.max(widest.qty, plainWidth(effectiveQty));
  widest.labour = Math.max(widest.labour, Math.abs(labourTotal));
  widest.material = Math.max(widest.material, Math.abs(materialTotal));
  widest.total = Math.max(widest.total, Math.abs(total));
  widest.labourWastage = Math.max(widest.labourWastage, plainWidth(num(component.labour_wastage_pct)));
  widest.materialWastage = Math.max(widest.materialWastage, plainWidth(num(component.material_wastage_pct)));
  widest.labourRate = Math.max(widest.labourRate, rateWidth(num(component.labour_rate)));
  widest.materialRate = Math.max(widest.materialRate, rateWidth(num(component.material_rate)));
}

/**
 * A style that makes room for the scope's figures. Each row is a grid of its own and most are not drawn, so the browser cannot size
 * the columns by their content; a field that is too narrow would hide the last digits of a rate.
 * Columns only grow while the scope is open: each change moves the cells under the user's eyes, and restyles every row.
 */
export function useColumnWidths(scope: TradeTotals, pstRate: number): Record<string, string> {
  const widest = useRef(noFigures());
  // Totals that an edit leaves unchanged stay the same objects, and need not be measured again.
  const measured = useRef(new WeakSet<object>());
  return useMemo(() => {
    const isNew = (totals: object) => !measured.current.has(totals) && measured.current.add(totals);
    for (const assembly of scope.assemblies.filter(isNew)) {
      for (const line of assembly.lines.filter(isNew)) widen(widest.current, line);
    }
    const { qty, labourWastage, materialWastage, labourRate, materialRate, labour, material, total } = widest.current;
    return {
      '--qty-text': `${qty}px`,
      '--labour-wastage-text': `${labourWastage}px`,
      '--material-wastage-text': `${materialWastage}px`,
      '--labour-rate-text': `${labourRate}px`,
      '--material-rate-text': `${materialRate}px`,
      '--labour-text': `${moneyWidth(labour)}px`,
      '--material-text': `${moneyWidth(material)}px`,
      '--pst-text': `${moneyWidth(material * pstRate)}px`,
      '--total-text': `${moneyWidth(total)}px`,
    };
  }, [scope, pstRate]);
}
