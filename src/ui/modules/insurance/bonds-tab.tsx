import { dollars } from '../../../rules/values/money.ts';
import { api } from '../../api.ts';
import { aboveZero, Card, choice, date, FormPanel, money, register, text } from '../../kit/index.ts';
import { BOND_STATUSES, BOND_TYPES } from './choices.ts';
import { ExpiryDateCell } from './expiry-cells.tsx';

const bondMoney = aboveZero(value => dollars(value, 2, 3));
const REQUIRED = 'Bonding company and type required';

const BondNotes = () => (
  <div className="columns">
    <Card title="Performance Bond">
      <p className="quiet">
        Typically 50–100% of contract value. Guarantees the contractor will complete the project according to contract terms. Required by
        most public owners and many private GCs.
      </p>
    </Card>
    <Card title="Labour & Material Bond">
      <p className="quiet">
        Typically 50% of contract value. Guarantees payment to subcontractors and suppliers. Provides protection when lien rights are
        limited (e.g., federal projects).
      </p>
    </Card>
  </div>
);

export const BondRegisterTab = register(
  { list: api.getBonds, save: api.saveBond, remove: api.deleteBond },
  {
    title: 'Bonds',
    line: 'Bond Register',
    host: FormPanel,
    fields: [
      text('provider', 'Bonding Company', {
        short: 'Bonding Co.',
        required: REQUIRED,
        placeholder: 'Dominion Shore Surety, Laurentide Guarantee, etc.',
      }),
      choice('type', 'Bond Type', BOND_TYPES, { short: 'Type', required: REQUIRED }),
      text('policy_number', 'Bond Number', { short: 'Bond #', placeholder: 'B-2024-00001' }),
      money('coverage_amount', 'Bond Amount ($)', { short: 'Amount', min: 0, placeholder: '0' }),
      money('premium', 'Premium ($)', { short: 'Premium', min: 0, placeholder: '0' }),
      date('expiry_date', 'Expiry Date', { short: 'Expiry' }),
      choice('status', 'Status', BOND_STATUSES),
      text('notes', 'Notes', { rows: 2 }),
    ],
    blank: { type: 'Performance', status: 'Active' },
    columns: [
      'provider',
      { key: 'type', fit: true },
      { key: 'policy_number', fit: true },
      { key: 'coverage_amount', as: bondMoney },
      { key: 'premium', as: bondMoney },
      { key: 'expiry_date', show: bond => <ExpiryDateCell date={bond.expiry_date} /> },
      { key: 'status', fit: true },
      'notes',
    ],
    below: () => <BondNotes />,
    print: {
      name: 'Bonds Register',
      columns: [
        { key: 'provider', label: 'Company' },
        'type',
        'policy_number',
        'coverage_amount',
        { key: 'start_date', label: 'Effective' },
        'expiry_date',
        'status',
      ],
    },
    texts: {
      add: 'Add Bond',
      closeButton: 'Cancel',
      edit: 'Edit Bond',
      save: 'Save Bond',
      added: 'Bond saved',
      updated: 'Bond updated',
      notSaved: 'Failed to save bond',
      deleted: 'Bond deleted',
      notDeleted: 'Delete failed',
      remove: bond => ({ title: 'Delete Bond', message: `Delete bond from ${bond.provider}?`, danger: true }),
      empty: { title: 'No bonds recorded', message: 'Add performance or labour & material bonds for this project.' },
    },
  },
);
