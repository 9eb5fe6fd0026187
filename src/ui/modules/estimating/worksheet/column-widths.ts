import { useMemo, useRef } from 'react';
import type { TradeTotals } from '../../../../rules/estimating/calculation.ts';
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

/** The pixels that the longest figure of each column takes, by the name of its CSS variable. */
function figureWidths(scope: TradeTotals, pstRate: number): Record<string, number> {
  let [qty, labourWastage, materialWastage, labourRate, materialRate, labour, material, total] = [0, 0, 0, 0, 0, 0, 0, 0];
  for (const { lines } of scope.assemblies) {
    for (const { component, effectiveQty, labourTotal, materialTotal, total: lineTotal } of lines) {
      qty = Math.max(qty, plainWidth(effectiveQty));
      labour = Math.max(labour, Math.abs(labourTotal));
      material = Math.max(material, Math.abs(materialTotal));
      total = Math.max(total, Math.abs(lineTotal));
      labourWastage = Math.max(labourWastage, plainWidth(num(component.labour_wastage_pct)));
      materialWastage = Math.max(materialWastage, plainWidth(num(component.material_wastage_pct)));
      labourRate = Math.max(labourRate, rateWidth(num(component.labour_rate)));
      materialRate = Math.max(materialRate, rateWidth(num(component.material_rate)));
    }
  }
  return {
    '--qty-text': qty,
    '--labour-wastage-text': labourWastage,
    '--material-wastage-text': materialWastage,
    '--labour-rate-text': labourRate,
    '--material-rate-text': materialRate,
    '--labour-text': moneyWidth(labour),
    '--material-text': moneyWidth(material),
    '--pst-text': moneyWidth(material * pstRate),
    '--total-text': moneyWidth(total),
  };
}

/**
 * A style that makes room for the scope's figures. Each row is a grid of its own and most are not drawn, so the browser cannot size
 * the columns by their content; a field that is too narrow would hide the last digits of a rate.
 * Columns only grow while the scope is open: each change moves the cells under the user's eyes, and restyles every row.
 */
export function useColumnWidths(scope: TradeTotals, pstRate: number): Record<string, string> {
  const widest = useRef<Record<string, number>>({});
  return useMemo(() => {
    const style: Record<string, string> = {};
    for (const [name, width] of Object.entries(figureWidths(scope, pstRate))) {
      widest.current[name] = Math.max(width, widest.current[name] ?? 0);
      style[name] = `${widest.current[name]}px`;
    }
    return style;
  }, [scope, pstRate]);
}
