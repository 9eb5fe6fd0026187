import type { GstHstFigures, GstHstReconciliation } from '../../../contract/accounting.ts';
import {
  calcTax,
  calcUSSalesTax,
  formatRateFixed,
  formatRatePercent,
  formatTaxLabel,
  getAllProvinces,
  getAllUSStates,
  getProvinceRates,
  getTaxRate,
  getUSStateRate,
} from '../../../rules/law/tax.ts';

export interface TaxPart {
  /** As the calculator lists it. */
  name: string;
  /** As the breakdown lists it, with its rate. */
  label: string;
  base: number;
  rate: number;
  amount: number;
}

/** What the tax screen needs to know of a country. */
export interface Market {
  title: string;
  jurisdictionWord: string;
  ratesTitle: string;
  jurisdictions: { code: string; rate: number; choice: string; caption: string }[];
  rate(code: string): number;
  regime(code: string): string;
  taxOn(amount: number, code: string): { parts: TaxPart[]; total: number };
}

export const CANADA: Market = {
  title: 'Tax & HST / GST',
  jurisdictionWord: 'Province',
  ratesTitle: 'Canadian Tax Rates — All Provinces & Territories',
  jurisdictions: getAllProvinces().map(({ code }) => ({
    code,
    rate: getTaxRate(code),
    choice: formatTaxLabel(code),
    caption: formatTaxLabel(code),
  })),
  rate: getTaxRate,
  regime: formatTaxLabel,
  taxOn(base, code) {
    const [taxes, rates] = [calcTax(base, code), getProvinceRates(code)];
    const parts = (['gst', 'pst', 'hst', 'qst', 'rst'] as const)
      .filter(kind => taxes[kind] > 0)
      .map(kind => {
        const label = `${kind.toUpperCase()} (${formatRatePercent(rates[kind])})`;
        return { name: kind === 'gst' ? label : kind.toUpperCase(), label, base, rate: rates[kind], amount: taxes[kind] };
      });
    return { parts, total: taxes.total };
  },
};

export const UNITED_STATES: Market = {
  title: 'Tax & State Sales Tax',
  jurisdictionWord: 'State',
  ratesTitle: 'US State Sales Tax Rates (State Level)',
  jurisdictions: getAllUSStates().map(({ code, rate, label }) => ({ code, rate, choice: formatRateFixed(rate, 2), caption: label })),
  rate: code => getUSStateRate(code).rate,
  regime: code => `State Sales Tax ${formatRateFixed(getUSStateRate(code).rate, 2)}`,
  taxOn(base, code) {
    const { label: state, rate, tax } = calcUSSalesTax(base, code);
    const salesTax = `Sales Tax (${formatRateFixed(rate, 2)})`;
    return {
      parts: rate > 0 ? [{ name: `State ${salesTax}`, label: `${state} ${salesTax} — Materials`, base, rate, amount: tax }] : [],
      total: tax,
    };
  },
};

const CSV_COLUMNS: [label: string, figure: keyof GstHstFigures][] = [
  ['Output Tax (105)', 'outputTax'],
  ['Input ITC (108)', 'inputTax'],
  ['Net Owing (109)', 'netOwing'],
  ['Sales (101)', 'outputNetSales'],
  ['Costs', 'inputNetCost'],
  ['Claims', 'claimCount'],
  ['Cost Entries', 'costEntryCount'],
];

export const gstHstCsv = ({ months, totals }: Pick<GstHstReconciliation, 'months' | 'totals'>): string =>
  [
    ['Period', ...CSV_COLUMNS.map(([label]) => label)],
    ...[...months, { period: 'TOTAL', ...totals }].map(month => [month.period, ...CSV_COLUMNS.map(([, figure]) => month[figure])]),
  ]
    .map(cells => cells.join(','))
    .join('\n');
