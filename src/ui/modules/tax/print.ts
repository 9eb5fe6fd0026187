import { formatLedgerCad } from '../../../rules/values/money.ts';
import { num } from '../../../rules/values/values.ts';
import type { Project, Settings } from '../../kit/data/app-context.ts';
import { orDash } from '../../kit/data/formats.ts';
import { block } from '../../kit/print/block.ts';
import { html } from '../../kit/print/html.ts';
import { type PrintDocument, page } from '../../kit/print/page.ts';

const money = orDash(formatLedgerCad);

interface TaxFigures {
  settings: Settings;
  project?: Project;
  /** The code of the province or state. */
  province: string;
  /** The name of its tax. */
  label: string;
  /** One for each tax; a rate of 0.13 is 13 %. */
  parts: readonly { label: string; base: number; rate: number; amount: number }[];
  total: number;
  /** The tax on the invoices sent so far. */
  collected: number;
}

/** The sales tax on a project's contract, and the tax collected with its invoices. */
export function taxReport({ settings, project, province, label, parts, total, collected }: TaxFigures): PrintDocument {
  const contract = num(project?.contract_value);
  return page({ title: `Tax Report — ${province}`, settings, project, topic: 'tax' }, [
    block.heading(`Contract Tax Breakdown — ${province} (${label})`, 3),
    block.table(
      [
        { key: 'label', label: 'Component' },
        { key: 'base', label: 'Base', align: 'right', as: money },
        { key: 'rate', label: 'Rate', align: 'right', as: rate => `${(num(rate) * 100).toFixed(2)}%` },
        { key: 'amount', label: 'Amount', align: 'right', as: money },
      ],
      parts,
      {
        foot: html`<tr class="total-row"><td>Total Tax</td><td class="right">${money(contract)}</td><td></td><td class="right">${money(total)}</td></tr>
<tr class="total-row"><td>Contract + Tax</td><td></td><td></td><td class="right">${money(contract + total)}</td></tr>`,
      },
    ),
    block.heading('AR Tax Collected', 3),
    html`<table><tr><td>Tax collected on invoiced amounts</td><td class="right"><b>${money(collected)}</b></td></tr></table>`,
  ]);
}
