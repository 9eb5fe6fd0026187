import type { Row } from '../../../schema/tables.ts';
import { Badge, Details, EmailLink, PhoneLink, StarRating, StatusBadge } from '../../kit/index.ts';
import { VENDOR_TYPES } from './choices.ts';

type Vendor = Row<'vendors'>;

/** One chip for each material or trade. */
export function TradeChips({ trades }: { trades: string | null }) {
  const names = (trades ?? '').split(',').map(name => name.trim());
  const chips = names.filter(Boolean).map((name, at) => (
    <Badge key={at} title={name}>
      {name}
    </Badge>
  ));
  return chips.length > 0 ? <span className="line">{chips}</span> : '—';
}

export const VendorDetails = ({ vendor }: { vendor: Vendor }) => (
  <Details
    title="Vendor Details"
    of={{
      Vendor: (
        <span className="line strong">
          {vendor.name} <StatusBadge status={vendor.type || 'Supplier'} of={VENDOR_TYPES} />
        </span>
      ),
      'Materials / Trades Supplied': <TradeChips trades={vendor.trades} />,
      Contact: [vendor.contact_name, vendor.contact_name && vendor.title].filter(Boolean).join(' — '),
      Phone: vendor.phone && <PhoneLink number={vendor.phone} />,
      Email: vendor.email && <EmailLink address={vendor.email} />,
      Location: vendor.city && `${vendor.city}, ${vendor.province ?? ''} ${vendor.postal ?? ''}`,
      'GST/HST #': vendor.gst_number,
      'WSIB Account': vendor.wsib_account,
      'WSIB Expiry': vendor.wsib_expiry,
      'Insurance Expiry': vendor.insurance_expiry,
      'COR Certified': vendor.cor_certified ? 'Yes' : 'No',
      Rating: <StarRating value={vendor.rating} />,
      Notes: vendor.notes,
    }}
  />
);
