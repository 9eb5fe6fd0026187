import { formatRateFixed, formatTaxLabel, getTaxRate, getUSStateRate, isState } from '../../../rules/law/tax.ts';
import { formatLedgerCad } from '../../../rules/values/money.ts';
import { type Html, html } from '../../kit/print/html.ts';

/** In a debit or credit column the other side's zero stays blank. */
export const moneyOrBlank = (amount: unknown): string => (Number(amount) ? formatLedgerCad(amount) : '');

export const marginText = ({ revenue, profit }: { revenue: number; profit: number }): string =>
  revenue > 0 ? `${((profit / revenue) * 100).toFixed(1)}%` : '—';

/** "HST 13%" */
export const taxName = (province: string): string => (isState(province) ? 'State Sales Tax' : formatTaxLabel(province));

/** "HST 13% (13.0%)", "State Sales Tax 6.25%" */
export const taxRegimeText = (province: string): string =>
  isState(province)
    ? `${taxName(province)} ${formatRateFixed(getUSStateRate(province).rate, 2)}`
    : `${taxName(province)} (${formatRateFixed(getTaxRate(province), 1)})`;

type StatementLine = [label: string, value: string, style?: 'total'];

/** A printed table of labels and their amounts. */
export const statement = (lines: readonly (StatementLine | false)[]): Html =>
  html`<table>${lines.map(
    line => line && html`<tr class="${line[2] ? 'total-row' : ''}"><td>${line[0]}</td><td class="right">${line[1]}</td></tr>`,
  )}</table>`;
