import { formatRateFixed } from '../../../rules/law/tax.ts';
import { formatLedgerCad } from '../../../rules/values/money.ts';
import { api } from '../../api.ts';
import { choice, date, money, number, register, shown, text } from '../../kit/index.ts';
import { FINANCING_SOURCE_TYPES } from './choices.ts';
import { availableCredit, drawnToDate } from './rules.ts';
import { SourcesHelp } from './tab-help.tsx';

export const SourcesTab = register(
  { list: api.getFinancingSources, save: api.saveFinancingSource, remove: api.deleteFinancingSource, also: { draws: api.getLoanDraws } },
  {
    title: 'Financing Sources',
    fields: [
      text('source_name', 'Source Name', {
        short: 'Source',
        required: 'Source name required',
        placeholder: 'e.g. Phase 1 Construction Loan',
        wide: true,
      }),
      choice('type', 'Type', FINANCING_SOURCE_TYPES),
      text('lender', 'Lender', { placeholder: 'e.g. Lakeshore Credit Union' }),
      money('total_facility', 'Total Facility ($)', { short: 'Facility', placeholder: '0.00', empty: 0 }),
      number('interest_rate', 'Interest Rate (%)', {
        short: 'Rate',
        fraction: true,
        placeholder: 'e.g. 6.5',
        empty: 0,
        write: rate => String(rate || ''),
      }),
      date('maturity_date', 'Maturity Date', { short: 'Maturity' }),
      shown('Drawn to Date (auto-calculated)', (source, { draws }) => formatLedgerCad(drawnToDate(source, draws)), {
        hint: 'from Approved + Funded draws',
      }),
      text('notes', 'Notes', { rows: 2 }),
    ],
    blank: { type: 'Construction Loan', total_facility: 0, interest_rate: 0 },
    extra: ({ draft, context }) => (
      <p className="quiet">
        Available after save: <strong>{formatLedgerCad(availableCredit(draft, context.draws))}</strong> · Rate:{' '}
        <strong>{formatRateFixed(draft.interest_rate, 2)}</strong>
      </p>
    ),
    above: () => <SourcesHelp />,
    columns: [
      'source_name',
      'type',
      'lender',
      { key: 'total_facility', as: formatLedgerCad },
      { label: 'Drawn (auto)', align: 'right', value: (source, { draws }) => drawnToDate(source, draws), as: formatLedgerCad },
      {
        label: 'Available',
        align: 'right',
        sort: false,
        value: (source, { draws }) => availableCredit(source, draws),
        as: formatLedgerCad,
        tone: (source, { draws }) => (availableCredit(source, draws) < 0 ? 'red' : 'green'),
      },
      { key: 'interest_rate', as: rate => formatRateFixed(rate, 2) },
      'maturity_date',
    ],
    texts: {
      add: 'Add Financing Source',
      addButton: 'Add Source',
      edit: 'Edit Financing Source',
      added: 'Financing source saved',
      updated: 'Financing source saved',
      empty: "No financing sources yet — click 'Add Source' to begin.",
      remove: {
        title: 'Delete this financing source?',
        message: 'All draws under this source will also be deleted. This cannot be undone.',
        confirmLabel: 'Delete source',
        typeToConfirm: 'DELETE',
        danger: true,
      },
    },
  },
);
