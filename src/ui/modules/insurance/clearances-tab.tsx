import { api } from '../../api.ts';
import { Banner, register } from '../../kit/index.ts';
import { WSIB_CLEARANCE_PORTAL } from './choices.ts';
import { ExpiryDateCell, ExpiryStatusBadge } from './expiry-cells.tsx';
import { expiryRowTint, expiryStatus } from './rules.ts';

const PortalLink = ({ children }: { children: string }) => (
  <a href={WSIB_CLEARANCE_PORTAL} target="_blank" rel="noreferrer" data-no-print>
    {children}
  </a>
);

const ClearanceNotes = () => (
  <>
    <Banner tone="yellow">
      <p>
        <strong>WSIB Clearance Required Before Each Payment.</strong> Failure to obtain a valid WSIB clearance certificate before paying a
        subcontractor may result in the employer being held liable for the subcontractor's outstanding WSIB premiums. Clearance certificates
        are valid for 90 days. Obtain a new clearance before each major payment.
      </p>
    </Banner>
    <Banner tone="gray">
      <p>
        <strong>How to obtain a clearance:</strong> Visit <PortalLink>{new URL(WSIB_CLEARANCE_PORTAL).host}</PortalLink> and enter the
        subcontractor's WSIB account number. Download and retain the certificate for your records.
      </p>
    </Banner>
  </>
);

export const WsibClearanceTab = register(
  { list: api.getSubcontractors },
  {
    title: 'WSIB Clearance',
    columns: [
      { key: 'company_name', label: 'Subcontractor' },
      { key: 'trade', paper: false },
      {
        key: 'wsib_number',
        label: 'WSIB Account #',
        paper: 'WSIB #',
        show: sub => sub.wsib_number || <span className="quiet">Not on file</span>,
      },
      {
        key: 'wsib_expiry',
        label: 'Clearance Expiry',
        paper: 'WSIB Expiry',
        fit: true,
        show: sub => <ExpiryDateCell date={sub.wsib_expiry} />,
      },
      {
        label: 'Status',
        value: sub => expiryStatus(sub.wsib_expiry, new Date()).label,
        show: sub => <ExpiryStatusBadge date={sub.wsib_expiry} />,
      },
      { label: 'WSIB Portal', fit: true, show: () => <PortalLink>Get Clearance</PortalLink> },
    ],
    tint: sub => expiryRowTint([sub.wsib_expiry], new Date()),
    above: () => <ClearanceNotes />,
    print: 'WSIB Clearance Register',
    texts: {
      notLoaded: 'Failed to load subcontractors',
      empty: { title: 'No subcontractors', message: 'Add subcontractors to track WSIB clearance status.' },
    },
  },
);
