/** The estimate as a workbook: one sheet for each scope, then the roll-up. Every cell holds a value. */
import { DATA_NAME } from '../../../../data/product.ts';
import {
  type AssemblyTotals,
  allocateScopeBid,
  type EstimateTotals,
  scopeBidPrices,
  type TradeTotals,
} from '../../../../rules/estimating/calculation.ts';
import type { ComponentLine } from '../../../../rules/estimating/lines.ts';
import type { Summary } from '../../../../rules/estimating/markup.ts';
import { type Estimate, estimateValidUntil } from '../../../../rules/estimating/tree.ts';
import { num, sumOf } from '../../../../rules/values/values.ts';
import { type CellStyle, MONEY_FORMAT, type StyledCell, sheetNames, type WorkbookRow, type Worksheet } from '../../../kit/index.ts';
import { roundedCad } from '../formats.ts';
import { selectedScopes } from './scopes.ts';

const NAVY = '1E3A5F';
const ROLLUP = 'All Scopes';
const ON_NAVY: CellStyle = { fill: NAVY, colour: 'FFFFFF', bold: true };
const LABEL: CellStyle = { fill: 'F1F5F9', size: 9 };

interface SheetRow {
  cells: WorkbookRow;
  height?: number;
  /** A title across the sheet. */
  isBand?: boolean;
  hasRule?: boolean;
}

const EMPTY_ROW: SheetRow = { cells: [] };

const blanks = (count: number, style: CellStyle = {}): StyledCell[] => Array(count).fill({ value: null, ...style });
/** Without floating-point noise, so that the spreadsheet rounds half a cent as screen and paper do. */
const money = (value: number | null, style: CellStyle = {}): StyledCell => ({
  value: value && Number(value.toPrecision(14)),
  format: MONEY_FORMAT,
  align: 'right',
  ...style,
});

const band = (value: string, fill: string, { size = 10, height = 18, span = 9 } = {}): SheetRow => ({
  cells: [{ value, ...ON_NAVY, fill, size, span, align: 'left' }],
  height,
  isBand: true,
});

/** The first `textColumns` are aligned left, the others right, like their amounts. */
const headings = (labels: string[], textColumns: number): SheetRow => ({
  cells: labels.map((value, index) => ({ value, ...ON_NAVY, size: 9, align: index < textColumns ? 'left' : 'right' })),
  height: 18,
});

function sheetOf(name: string, widths: number[], orientation: 'landscape' | 'portrait', rows: SheetRow[]): Worksheet {
  return {
    name,
    widths,
    rows: rows.map(row => row.cells),
    finish(sheet) {
      sheet.workbook.creator = DATA_NAME;
      const margins = { left: 0.5, right: 0.5, top: 0.5, bottom: 0.5, header: 0, footer: 0 };
      // The library's type leaves out 1, which is Letter.
      Object.assign(sheet.pageSetup, { paperSize: 1, orientation, margins, fitToPage: true, fitToWidth: 1, fitToHeight: 0 });
      rows.forEach(({ height, isBand, hasRule }, index) => {
        if (!height) return;
        const row = sheet.getRow(index + 1);
        row.height = height;
        if (height < 15) return;
        row.eachCell({ includeEmpty: true }, cell => {
          cell.alignment = { ...cell.alignment, vertical: 'middle', indent: isBand ? 1 : 0 };
          if (hasRule) cell.border = { bottom: { style: 'hair', color: { argb: 'FFE2E8F0' } } };
        });
      });
    },
  };
}

/** Labour, material and their sum over the lines, without the equipment entered for the scope as a whole. */
function lineSums(...scopes: TradeTotals[]): [labour: number, material: number, total: number] {
  const labour = sumOf(scopes, scope => scope.labour);
  const material = sumOf(scopes, scope => scope.material - scope.equipmentAmount);
  return [labour, material, labour + material];
}

function scopeHead(estimate: Estimate, scope: TradeTotals, totals: EstimateTotals): SheetRow[] {
  const fields = Object.entries({
    'Estimate #': estimate.estimate_number,
    Version: estimate.version || 'v1',
    Date: estimate.estimate_date,
    Expires: estimateValidUntil(estimate),
    'Prepared By': estimate.prepared_by,
    Client: estimate.client_name,
    Province: estimate.province || 'ON',
    Status: estimate.status || 'Draft',
  });
  const [labour, material, directCost] = lineSums(scope);
  const { pstAmount } = allocateScopeBid(scope, totals.summary);
  const bidPrice = scopeBidPrices(totals).get(scope)!;
  const markupShare = bidPrice - directCost - pstAmount;
  const figure = (label: string, amount: number, bold = false): SheetRow => ({
    cells: [null, { value: label, ...LABEL, bold }, ...blanks(5), money(amount, { size: 9, bold })],
    height: 15,
    hasRule: true,
  });
  const onTotal = { ...ON_NAVY, size: 11 };
  return [
    band(`Estimate — ${estimate.name}`, NAVY, { size: 13, height: 26 }),
    band(`Scope: ${scope.name}`, '2B4C7E'),
    EMPTY_ROW,
    ...fields.map(([label, value]) => ({
      cells: [
        { value: label, ...LABEL, bold: true, colour: '708090' },
        { value: value || '—', fill: 'FAFAFA', size: 9 },
      ],
      height: 15,
      hasRule: true,
    })),
    EMPTY_ROW,
    band('Scope Summary', '3B5998'),
    figure('Labour', labour),
    figure('Material', material),
    figure('Direct Cost', directCost, true),
    ...(pstAmount > 0 ? [figure('Provincial tax on materials', pstAmount)] : []),
    ...(Math.abs(markupShare) >= 0.005 ? [figure('Markup share (OH, contingency, profit, bond, tax)', markupShare)] : []),
    {
      cells: [...blanks(1, onTotal), { value: 'SCOPE TOTAL', ...onTotal, span: 6 }, money(bidPrice, onTotal), ...blanks(1, onTotal)],
      height: 22,
    },
    EMPTY_ROW,
  ];
}

const lineRow = ({ component, effectiveQty, labourTotal, materialTotal, total }: ComponentLine): SheetRow => ({
  cells: [
    component.is_optional === 1 ? { value: component.name, italic: true, colour: '9CA3AF' } : component.name,
    component.subcategory || null,
    component.unit?.toUpperCase(),
    { value: effectiveQty, format: '#,##0.00', align: 'right' },
    money(component.is_subcontracted === 1 ? null : num(component.labour_rate)),
    money(num(component.material_rate)),
    money(labourTotal),
    money(materialTotal),
    money(total, { bold: true }),
  ],
  height: 14,
});

const assemblyRows = ({ assembly, lines, labour, material, total }: AssemblyTotals): SheetRow[] => [
  {
    cells: [{ value: `  ${assembly.name || 'Assembly'}${assembly.tag ? ` [${assembly.tag}]` : ''}`, fill: 'EDF2F7', bold: true, size: 9 }],
    height: 16,
  },
  ...lines.map(lineRow),
  {
    cells: [
      ...blanks(5),
      { value: 'Assembly Total →', italic: true, colour: '2B6CB0', align: 'right' },
      ...[labour, material, total].map(amount => money(amount, { bold: true, fill: 'EBF8FF' })),
    ],
  },
  EMPTY_ROW,
];

/** Wider from ten million on: a spreadsheet shows "###" for an amount that does not fit its column. */
function scopeColumnWidths(bidPrice: number): number[] {
  const extra = Math.max(0, roundedCad(bidPrice).length - '$9,999,999.99'.length) * 2;
  return [32, 16, 8, 10, ...[13, 13, 14, 14, 14].map(width => width + extra)];
}

const scopeSheet = (name: string, estimate: Estimate, scope: TradeTotals, totals: EstimateTotals): Worksheet =>
  sheetOf(name, scopeColumnWidths(allocateScopeBid(scope, totals.summary).bidPrice), 'landscape', [
    ...scopeHead(estimate, scope, totals),
    band('Component Detail', '475569'),
    EMPTY_ROW,
    headings(['Component', 'Sub-Category', 'Unit', 'Qty', 'Labour Rate', 'Mat. Rate', 'Labour Total', 'Mat. Total', 'Line Total'], 3),
    ...scope.assemblies.flatMap(assemblyRows),
    {
      // The label is wider than its column: it runs left over the navy cells beside it.
      cells: [
        ...blanks(5, ON_NAVY),
        { value: `${scope.name || 'Scope'} — Direct Cost`, ...ON_NAVY, align: 'right' },
        ...lineSums(scope).map(amount => money(amount, ON_NAVY)),
      ],
      height: 20,
    },
  ]);

type Step = [label: string, amount: number];

const directCostSteps = ([labour, material, total]: number[]): Step[] => [
  ['Labour Subtotal', labour],
  ['Material Subtotal', material],
  ['Direct Cost', total],
];

function markupSteps(summary: Summary, isItemised: boolean): Step[] {
  const pst = summary.pstLabel || 'Provincial tax';
  const steps: Step[] = [
    [`Labour Burden (${summary.labourBurdenPct}%)`, summary.labourBurdenAmount],
    [pst, summary.pstInCascade],
    [isItemised ? 'Overhead' : `Overhead (${summary.ohPct}%)`, summary.ohAmount],
    [`Contingency (${summary.contingencyPct}%)`, summary.contingencyAmount],
    [`Profit (${summary.profitPct}%)`, summary.profitAmount],
    [`${pst} (pass-through)`, summary.pstAfterProfit],
    ['Allowances (no markup)', summary.allowanceTotal],
    [`Allowance Handling (${summary.allowanceHandlingPct}%)`, summary.allowanceHandlingAmount],
    [`Performance Bond (${summary.bondPct}%)`, summary.bondAmount],
    [summary.gstHstLabel || 'Tax', summary.gstHstAmount],
  ];
  return steps.filter(([, amount]) => amount !== 0);
}

function rollupSheet(estimate: Estimate, scopes: TradeTotals[], totals: EstimateTotals, isSelection: boolean): Worksheet {
  const { summary } = totals;
  const bidPrices = scopeBidPrices(totals);
  const fields = {
    'Estimate #': estimate.estimate_number,
    Date: estimate.estimate_date,
    Client: estimate.client_name,
    Province: summary.province,
  };
  const steps = isSelection
    ? directCostSteps(lineSums(...scopes))
    : [
        ...directCostSteps([summary.labourSubtotal, summary.materialSubtotal, summary.subtotal]),
        ...markupSteps(summary, estimate.oh_mode === 'component'),
      ];
  const [totalLabel, total]: Step = isSelection
    ? ['TOTAL BID (selected scopes)', sumOf(scopes, scope => bidPrices.get(scope)!)]
    : ['TOTAL BID', summary.finalTotal];
  const label = (value: string) => ({ value, ...LABEL, bold: true });
  const onTotal = { ...ON_NAVY, size: 12 };
  return sheetOf(ROLLUP, [34, 18, 18, 18], 'portrait', [
    // Merged, since white text that runs out of its cell could not be read.
    band(`${estimate.name || 'Estimate'} — All Scopes Rollup`, NAVY, { size: 13, height: 26, span: 4 }),
    EMPTY_ROW,
    ...Object.entries(fields).map(([name, value]) => ({ cells: [label(name), value || '—'], height: 15 })),
    EMPTY_ROW,
    headings(['Scope / Trade', 'Labour', 'Material', 'Direct Cost'], 1),
    ...scopes.map(scope => ({
      cells: [scope.name, ...lineSums(scope).map((amount, index) => money(amount, { bold: index === 2 }))],
      height: 16,
    })),
    EMPTY_ROW,
    ...steps.map(([name, amount]) => ({ cells: [label(name), null, null, money(amount)], height: 15 })),
    EMPTY_ROW,
    { cells: [{ value: totalLabel, ...onTotal }, ...blanks(2, onTotal), money(total, onTotal)], height: 24 },
  ]);
}

export function estimateWorkbook(estimate: Estimate, totals: EstimateTotals, selectedScopeIds?: string[]): Worksheet[] {
  const { scopes, isSelection } = selectedScopes(totals, selectedScopeIds);
  // The roll-up takes its name first, so a scope called the same gets a number.
  const [, ...names] = sheetNames([ROLLUP, ...scopes.map(scope => (scope.name || 'Scope').replace(/[[\]*?/\\:]/g, '_'))]);
  return [
    ...scopes.map((scope, index) => scopeSheet(names[index], estimate, scope, totals)),
    rollupSheet(estimate, scopes, totals, isSelection),
  ];
}
