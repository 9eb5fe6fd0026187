import { api } from '../../api.ts';
import { Badge, Banner, register, showDialog } from '../../kit/index.ts';
import { ExpiryDateCell } from './expiry-cells.tsx';
import { coiFigures, coiRequestLink, expiryRowTint, type Subcontractor } from './rules.ts';
import { CoiScannerDialog } from './scanner.tsx';

function RequestLink({ sub }: { sub: Subcontractor }) {
  const link = coiRequestLink(sub);
  return link ? (
    <a href={link} target="_blank" rel="noreferrer" data-no-print>
      Request COI
    </a>
  ) : (
    <span className="quiet" title="No valid email on file for this subcontractor">
      No email
    </span>
  );
}

export const CoiTrackerTab = register(
  { list: api.getSubcontractors },
  {
    title: 'COI Tracker',
    columns: [
      { key: 'company_name', label: 'Name' },
      'trade',
      { key: 'insurance_expiry', fit: true, show: sub => <ExpiryDateCell date={sub.insurance_expiry} /> },
      { key: 'wsib_expiry', label: 'WSIB Expiry', fit: true, show: sub => <ExpiryDateCell date={sub.wsib_expiry} /> },
      {
        key: 'cor_certified',
        label: 'COR',
        align: 'center',
        show: sub => (sub.cor_certified ? <Badge tone="green">Yes</Badge> : <span className="quiet">No</span>),
      },
      { key: 'email', label: '', align: 'right', show: sub => <RequestLink sub={sub} /> },
    ],
    actions: [
      {
        label: 'Scan PDF',
        hint: 'Scan COI PDF to auto-fill expiry & policy fields',
        run: sub => showDialog(close => <CoiScannerDialog sub={sub} onClose={close} />),
      },
    ],
    tint: sub => expiryRowTint([sub.insurance_expiry, sub.wsib_expiry], new Date()),
    legend: { Expired: 'red', 'Expiring <30 days': 'yellow' },
    figures: ({ rows }) => coiFigures(rows, new Date()),
    above: ({ context }) =>
      context.rows.length > 0 && (
        <Banner>
          <p>
            <strong>AI COI Scanner:</strong> Click <strong>Scan PDF</strong> on any row to upload a Certificate of Insurance PDF — policy
            number, insurer, and expiry date are extracted automatically.
          </p>
        </Banner>
      ),
    print: {
      name: 'COI Tracker',
      columns: [
        { key: 'company_name', label: 'Subcontractor' },
        { key: 'insurance_company', label: 'Insurer' },
        { key: 'insurance_policy', label: 'Policy #' },
        { key: 'insurance_expiry', label: 'Expiry' },
        { key: 'wsib_number', label: 'WSIB #' },
        { key: 'wsib_expiry', label: 'WSIB Expiry' },
      ],
    },
    texts: {
      notLoaded: 'Failed to load subcontractors',
      empty: { title: 'No subcontractors found', message: 'Add subcontractors to the project to track insurance.' },
    },
  },
);
