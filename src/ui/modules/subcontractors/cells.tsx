import { TriangleAlert } from 'lucide-react';
import { Badge, Banner, Details, EmailLink } from '../../kit/index.ts';
import { expiryBadge, expiryWarning, hasExpiryWarning, type Subcontractor, statutoryHoldbackCheck } from './rules.ts';

export function ExpiryBadge({ date }: { date: string | null | undefined }) {
  const { text, tone } = expiryBadge(date, new Date());
  return (
    <span className="sub-expiry">
      <Badge tone={tone}>{text}</Badge>
    </span>
  );
}

export function SubCompanyCell({ sub, province }: { sub: Subcontractor; province: string }) {
  const { belowMin, mandatedRate, currentRate, citation } = statutoryHoldbackCheck(sub, province);
  const statutory = Math.round(mandatedRate * 100);
  return (
    <span className="named sub-company">
      <span className="cut strong">{sub.company_name || '—'}</span>
      {hasExpiryWarning(sub, new Date()) && <TriangleAlert className="text-red" aria-label="Expiry warning" />}
      {belowMin && (
        <Badge
          tone="red"
          title={`Holdback ${(currentRate * 100).toFixed(1)}% is below statutory ${statutory}% per ${citation}. Holdback shortfall exposes you to mechanics' lien claims that exceed your held amount.`}
        >
          {`<${statutory}%`}
        </Badge>
      )}
    </span>
  );
}

export function ExpiryWarningBanner({ subs }: { subs: readonly Subcontractor[] }) {
  const warning = expiryWarning(subs, new Date());
  if (!warning) return null;
  return (
    <Banner tone={warning.expired ? 'red' : 'yellow'} role="status">
      <p>
        <strong>{warning.headline}</strong>. {warning.advice} Top: <strong>{warning.company}</strong>
        {warning.wsib}.
      </p>
    </Banner>
  );
}

export const SubDetailsRow = ({ sub }: { sub: Subcontractor }) => (
  <div className="sub-details">
    <Details
      title={sub.company_name ?? undefined}
      of={{
        Contact: (
          <>
            <p>{sub.contact_name || '—'}</p>
            {sub.email && <EmailLink address={sub.email} />}
            <p>{sub.phone}</p>
          </>
        ),
        Address: <p className="lines-kept">{sub.address || '—'}</p>,
        WSIB: (
          <>
            <p>{sub.wsib_number || '—'}</p>
            <ExpiryBadge date={sub.wsib_expiry} />
          </>
        ),
        Insurance: (
          <>
            <p>{sub.insurance_company || '—'}</p>
            <p>{sub.insurance_policy || '—'}</p>
            <ExpiryBadge date={sub.insurance_expiry} />
          </>
        ),
        Notes: sub.notes && <p className="lines-kept">{sub.notes}</p>,
      }}
    />
  </div>
);
