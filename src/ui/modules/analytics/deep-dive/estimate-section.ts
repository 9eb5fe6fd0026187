import type { StoredEstimate } from '../../../../contract/estimate-tree.ts';
import { calcEstimateTotals } from '../../../../rules/estimating/calculation.ts';
import { componentQuantity, isCounted } from '../../../../rules/estimating/lines.ts';
import { treeOf } from '../../../../rules/estimating/tree.ts';
import { provincialTaxRate } from '../../../../rules/law/tax.ts';
import { roundMoney } from '../../../../rules/values/money.ts';
import { num, percentShare, safeJsonParse, sumOf } from '../../../../rules/values/values.ts';
import { compositionBarSvg, type Html, html, printedTable } from '../../../kit/index.ts';
import { largestFirst } from '../breakdown.ts';
import { COLOURS, cardRow, type Money, notice, percentText, reportKpiCard, reportSectionHeading } from '../paper.ts';
import { amountColumn, caption, type Section } from './context.ts';

const TITLE = 'Estimate Financial Breakdown';

const METHOD =
  'Labour = quantity × labour rate × (1 + labour wastage); material = quantity × material rate × (1 + material wastage). Wastage stands for labour productivity loss and material yield loss. Markup order: overhead on direct cost plus labour burden; contingency on these, overhead and the provincial tax on material; profit on all of that.';

/** Labour and material are the sum of the components. The markups are calculated for the whole estimate; `final` is its stored total. */
function estimateFigures(estimate: StoredEstimate, projectProvince: string | null) {
  const assemblies = new Map(estimate.assemblies.map(assembly => [assembly.id, assembly]));
  const lines = estimate.components.filter(isCounted).map(component => {
    const quantity = componentQuantity(component, assemblies.get(component.assembly_id!) ?? {});
    const [labour, material] = [quantity * num(component.labour_rate), quantity * num(component.material_rate)];
    const labourWastage = (labour * num(component.labour_wastage_pct)) / 100;
    const materialWastage = (material * num(component.material_wastage_pct)) / 100;
    const taxable = component.tax_applicable === 0 ? 0 : material + materialWastage;
    return { labour: labour + labourWastage, material: material + materialWastage, labourWastage, materialWastage, taxable };
  });
  const sum = (name: keyof (typeof lines)[number]) => sumOf(lines, line => line[name]);
  const subtotal = sum('labour') + sum('material');
  const final = num(estimate.total_amount);
  const {
    subtotal: directCost,
    labourBurdenAmount,
    ohAmount,
    contingencyAmount,
    profitAmount,
  } = calcEstimateTotals(treeOf(estimate)).summary;
  return {
    labour: sum('labour'),
    material: sum('material'),
    labourWastage: sum('labourWastage'),
    materialWastage: sum('materialWastage'),
    vendorPst: sum('taxable') * provincialTaxRate(estimate.province || projectProvince),
    subtotal,
    overhead: ohAmount,
    // Itemised overhead has no percent of its own.
    overheadPct: estimate.oh_mode === 'component' ? percentShare(ohAmount, directCost + labourBurdenAmount) : estimate.overhead_pct,
    contingency: contingencyAmount,
    contingencyPct: estimate.include_contingency === 0 ? 0 : estimate.contingency_pct,
    profit: profitAmount,
    final,
    ratio: (subtotal > 0 ? final / subtotal : 1).toFixed(3),
  };
}

/** The stored prices include markup. As shares of the cost subtotal they would exceed 100 %, so they are shares of their own sum. */
function scopeTable(estimate: StoredEstimate, money: Money): Html | false {
  const rows = Object.entries(safeJsonParse<object>(estimate.scope_totals_json, {}))
    .map(([name, price]) => ({ name, value: num(price) }))
    .filter(({ value }) => value !== 0)
    .sort(largestFirst);
  const total = sumOf(rows, row => row.value);
  const table = printedTable({
    rows,
    columns: [
      { key: 'name', label: 'Trade / Scope' },
      amountColumn('value', 'Subtotal', money),
      { label: '% of Subtotal', align: 'right', value: row => percentText(percentShare(row.value, total)) },
    ],
  });
  return rows.length > 0 && html`${caption('Trade-by-Trade Subtotal')}${table}${notice('Each scope at its bid price, markup included.')}`;
}

export const renderEstimateBreakdown: Section = ({ estimate, project, money }) => {
  if (!estimate) return html`${reportSectionHeading(TITLE)}${notice('No estimate created for this project yet.')}`;
  const figures = estimateFigures(estimate, project.province);
  const wastageNote = (amount: number, kind: string) => (roundMoney(amount) > 0 ? `incl. ${money(amount)} wastage` : `no ${kind} wastage`);
  const segments = [
    { label: 'Labour', value: figures.labour, color: '#2563eb' },
    { label: 'Material', value: figures.material, color: '#d97706' },
    { label: 'OH', value: figures.overhead, color: '#7c3aed' },
    { label: 'Contingency', value: figures.contingency, color: '#f59e0b' },
    { label: 'Profit', value: figures.profit, color: '#16a34a' },
  ];
  return html`${[
    reportSectionHeading(TITLE, `${estimate.name || 'Latest Estimate'} · ${estimate.status || 'draft'}`),
    cardRow(
      reportKpiCard('Labour Cost', money(figures.labour), wastageNote(figures.labourWastage, 'labour'), COLOURS.blue),
      reportKpiCard('Material Cost', money(figures.material), wastageNote(figures.materialWastage, 'material'), COLOURS.amber),
      reportKpiCard('Vendor PST', money(figures.vendorPst), 'internal cost (paid to supplier)'),
      reportKpiCard('Subtotal', money(figures.subtotal), 'Labour + Material'),
    ),
    cardRow(
      reportKpiCard('Overhead %', percentText(figures.overheadPct), money(figures.overhead), COLOURS.violet),
      reportKpiCard('Contingency %', percentText(figures.contingencyPct), money(figures.contingency), COLOURS.amber),
      reportKpiCard('Profit %', percentText(estimate.profit_pct), money(figures.profit), COLOURS.green),
      reportKpiCard('Markup Ratio', figures.ratio, 'Final ÷ Subtotal'),
    ),
    caption('Cost Composition'),
    compositionBarSvg(segments.filter(({ value }) => value > 0)),
    html`<div class="final-price"><div><b>Final Bid Price (what the client sees)</b><small>Subtotal × ${figures.ratio} = ${money(figures.final)}</small></div><strong>${money(figures.final)}</strong></div>`,
    scopeTable(estimate, money),
    notice(METHOD),
  ]}`;
};
