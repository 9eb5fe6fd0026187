import { ExternalLink, ShieldCheck } from 'lucide-react';
import { useState } from 'react';
import type { AgingKey, Receivables } from '../../../../contract/billing.ts';
import { agingBucket } from '../../../../rules/billing/settlement.ts';
import { getCompBoardRules } from '../../../../rules/law/jurisdictions.ts';
import { daysBetween } from '../../../../rules/values/dates.ts';
import { dollars } from '../../../../rules/values/money.ts';
import { plural } from '../../../../rules/values/text.ts';
import { api } from '../../../api.ts';
import { Banner, type Tone, useRead } from '../../../kit/index.ts';
import { WCB_LABELS } from './choices.ts';

const BUCKETS: [AgingKey, Tone][] = [
  ['current', 'gray'],
  ['d1_30', 'yellow'],
  ['d31_60', 'orange'],
  ['d61_90', 'red'],
  ['d90plus', 'red'],
];

const whole = (amount: number) => dollars(amount, 0);

function Aging({ buckets, totalOutstanding, claimCount, claims, asOf }: Receivables) {
  const [open, setOpen] = useState<AgingKey>();
  const shareOf = (amount: number) => `${Math.round((amount / totalOutstanding) * 100)}%`;
  const longOverdue = buckets.d61_90.total + buckets.d90plus.total;
  const drilled = claims.filter(claim => claim.outstanding !== 0 && BUCKETS[agingBucket(daysBetween(claim.due_date, asOf))]![0] === open);
  return (
    <>
      <header className="line">
        <h3>Receivables from GCs</h3>
        <span className="grow quiet">{plural(claimCount, 'open claim')}</span>
        {longOverdue > 0 && (
          <span className="text-red">
            60+ days overdue <strong>{whole(longOverdue)}</strong> · {shareOf(longOverdue)} of total
          </span>
        )}
        <span>
          Total outstanding <strong>{whole(totalOutstanding)}</strong>
        </span>
      </header>
      <div className="pick-cards">
        {BUCKETS.map(([key, tone]) => (
          <button
            key={key}
            type="button"
            className={`card pick-card tone-${tone}`}
            aria-pressed={key === open}
            onClick={() => setOpen(key === open ? undefined : key)}
          >
            <span>{buckets[key].label}</span>
            <b>{whole(buckets[key].total)}</b>
            <span>
              {plural(buckets[key].count, 'claim')} · {shareOf(buckets[key].total)}
            </span>
          </button>
        ))}
      </div>
      {open && (
        <>
          <h4>{buckets[open].label} · drill-down</h4>
          <ul className="drill-down">
            {drilled.map(claim => (
              <li key={claim.id}>
                <strong>#{claim.claim_number ?? claim.id}</strong>
                <span className="cut">
                  {claim.project_name || 'Project'} · {claim.gc_name || claim.client_name || '—'}
                </span>
                <span>{claim.due_date || '—'}</span>
                <strong>{whole(claim.outstanding)}</strong>
              </li>
            ))}
          </ul>
        </>
      )}
    </>
  );
}

/** What general contractors owe on the claims of all projects, by age. */
function GcReceivablesAging() {
  const { data, loading, error } = useRead(api.getReceivablesFromGc);
  return (
    <section className="card gc-aging" aria-label="Receivables from GCs">
      {data?.totalOutstanding ? <Aging {...data} /> : <h3>Receivables from GCs</h3>}
      {loading && <p className="quiet">Loading receivables…</p>}
      {error ? (
        <Banner tone="red" role="alert">
          {error}
        </Banner>
      ) : (
        data?.totalOutstanding === 0 && <p className="quiet">No outstanding receivables. Every progress claim has been paid in full.</p>
      )}
    </section>
  );
}

function WcbClearanceButton({ province }: { province: string }) {
  const code = WCB_LABELS[province] ? province : 'ON';
  const label = WCB_LABELS[code];
  return (
    <button
      type="button"
      className="button"
      title={`Open ${label} portal to download a fresh Clearance Certificate. Most GCs require this with every progress claim.`}
      onClick={() => api.openExternal(getCompBoardRules(code)!.url)}
    >
      <ShieldCheck />
      Get WSIB Clearance ({label})
      <ExternalLink />
    </button>
  );
}

export const TradeContractorBand = ({ province }: { province: string }) => (
  <>
    <GcReceivablesAging />
    <Banner>
      <span className="grow">
        <strong>Reminder:</strong> Every progress claim to a GC needs a fresh Statutory Declaration + Workers' Comp Clearance Certificate.
      </span>
      <WcbClearanceButton province={province} />
    </Banner>
  </>
);
