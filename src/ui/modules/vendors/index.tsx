import { FileDown, Upload } from 'lucide-react';
import { defaultRegion } from '../../../rules/projects/regions.ts';
import type { Row } from '../../../schema/tables.ts';
import { api } from '../../api.ts';
import {
  appContext,
  Badge,
  type Column,
  choice,
  chooseTextFile,
  date,
  downloadFile,
  EmailLink,
  flag,
  heading,
  ImportPreview,
  own,
  PhoneLink,
  register,
  StarRating,
  showDialog,
  text,
} from '../../kit/index.ts';
import { regionField } from '../../shared/projects/regions.ts';
import { RECIPIENT_TYPES, VENDOR_PROVINCES, VENDOR_TYPES } from './choices.ts';
import { IMPORT_COLUMNS, importVendors, readVendors, TEMPLATE } from './import.ts';
import { TradeChips, VendorDetails } from './vendor-details.tsx';

type Vendor = Row<'vendors'>;

const PAPER: (keyof Vendor | Column<Vendor>)[] = [
  'name',
  'type',
  { key: 'trades', label: 'Materials / Trades' },
  'contact_name',
  'phone',
  'email',
  'city',
  'province',
  { key: 'gst_number', label: 'GST #' },
  'cor_certified',
];

async function openImport() {
  const chosen = await chooseTextFile('.csv');
  if (chosen === undefined) return;
  const file = readVendors(chosen, defaultRegion(appContext().settings));
  await showDialog(close => <ImportPreview noun="vendor" columns={IMPORT_COLUMNS} {...file} run={importVendors} onClose={close} />);
}

export default register(
  { list: api.getVendors, save: api.saveVendor, remove: api.deleteVendor },
  {
    title: 'Vendor & Material List',
    line: ({ rows }) => `${rows.length} vendors`,
    parent: null,
    fields: [
      text('name', 'Vendor / Company Name', {
        short: 'Vendor',
        required: 'Vendor name is required',
        placeholder: 'Company name',
        wide: true,
      }),
      choice('type', 'Type', VENDOR_TYPES),
      own('rating', 'Rating', StarRating),
      text('trades', 'Materials / Trades Supplied', {
        placeholder: 'e.g. Cladding Materials, Waterproofing, Sealants (comma-separated)',
        wide: true,
      }),
      text('contact_name', 'Contact Name', { short: 'Contact', placeholder: 'Full name' }),
      text('title', 'Title / Position', { placeholder: 'Sales Rep, Account Manager…' }),
      text('phone', 'Phone', { placeholder: '416-000-0000' }),
      text('email', 'Email', { type: 'email' }),
      text('address', 'Street Address', { wide: true }),
      text('city', 'City'),
      regionField('province', VENDOR_PROVINCES, { short: 'Prov' }),
      text('postal', 'Postal Code', { placeholder: 'M5V 3A8' }),
      text('gst_number', 'GST/HST #', { placeholder: '123456789RT0001' }),
      heading('Compensation and insurance'),
      text('wsib_account', 'WSIB Account #'),
      date('wsib_expiry', 'WSIB Expiry'),
      text('insurance_type', 'Insurance Type', { placeholder: 'CGL, E&O…' }),
      date('insurance_expiry', 'Insurance Expiry'),
      flag('cor_certified', 'COR Certified', { short: 'COR' }),
      heading('T5018 slip'),
      text('legal_name', 'Legal Name'),
      choice('recipient_type', 'Recipient Type', RECIPIENT_TYPES, { placeholder: '— Select —' }),
      text('bn15', 'Business Number (BN15)', { placeholder: '123456789RC0001' }),
      text('sin', 'SIN', { placeholder: '000-000-000', when: vendor => vendor.recipient_type === '1' }),
      text('notes', 'Notes', { rows: 2, placeholder: 'Any notes about this vendor…' }),
    ],
    blank: () => ({ type: 'Supplier', province: defaultRegion(appContext().settings), cor_certified: 0, rating: 0 }),
    columns: [
      'name',
      { key: 'type', value: vendor => vendor.type || 'Supplier' },
      { key: 'trades', show: vendor => <TradeChips trades={vendor.trades} /> },
      'contact_name',
      { key: 'phone', show: vendor => <PhoneLink number={vendor.phone} /> },
      { key: 'email', show: vendor => <EmailLink address={vendor.email} /> },
      { key: 'city', show: vendor => (vendor.city ? `${vendor.city}, ${vendor.province ?? ''}` : '—') },
      { key: 'cor_certified', show: vendor => (vendor.cor_certified ? <Badge tone="green">COR</Badge> : '—') },
      { key: 'rating', show: vendor => <StarRating value={vendor.rating} /> },
    ],
    search: ['name', 'trades', 'contact_name', 'city', 'email'],
    count: () => '',
    filters: { type: 'All Types' },
    csv: { name: 'vendor-list', columns: PAPER },
    print: { name: 'Vendor List', columns: PAPER },
    buttons: [
      { label: 'Template', icon: <FileDown />, reads: true, run: () => downloadFile(TEMPLATE, 'vendor-import-template.csv', 'text/csv') },
      { label: 'Import CSV', icon: <Upload />, run: openImport },
    ],
    beside: vendor => <VendorDetails vendor={vendor} />,
    texts: {
      add: 'Add Vendor',
      edit: 'Edit Vendor',
      save: 'Save Vendor',
      search: 'Search vendor, material, contact…',
      added: 'Vendor added',
      updated: 'Vendor updated',
      notSaved: 'Failed to save vendor',
      deleted: 'Vendor deleted',
      notDeleted: 'Failed to delete vendor',
      notLoaded: 'Failed to load vendors',
      noMatch: 'No vendors match your filter.',
      empty: { title: 'No vendors yet.', message: 'Add your first vendor.' },
      remove: vendor => ({
        title: `Delete vendor "${vendor.name}"?`,
        message: 'The vendor will be removed from your registry. Existing AP/PO history is preserved.',
        danger: true,
      }),
    },
  },
);
