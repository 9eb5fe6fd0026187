import { getProvinceHoldbackProfile } from '../../../../rules/law/jurisdictions.ts';
import { formatRatePercent } from '../../../../rules/law/tax.ts';
import { api } from '../../../api.ts';
import { Banner, Details, Tick } from '../../../kit/index.ts';

const exactPercent = (rate?: number) => (rate ? `${(rate * 100).toFixed(2)}%` : '—');

export function JurisdictionHoldbackProfile({ province }: { province: string }) {
  const profile = getProvinceHoldbackProfile(province, new Date());
  const { statuteUrl, rateNote, lienPeriodNote } = profile;
  const link = (text: string) =>
    statuteUrl && (
      <button type="button" className="link" onClick={() => api.openExternal(statuteUrl)}>
        {text}
      </button>
    );
  const flags = [
    { label: 'Annual / phased holdback release', on: profile.annualRelease, note: profile.annualRelease && profile.annualReleaseNote },
    { label: 'Prompt-payment legislation in force', on: profile.promptPaymentInForce, note: profile.promptPaymentNote },
    { label: 'Statutory adjudication available', on: profile.adjudicationAvailable },
  ];
  return (
    <section className="card padded stack profile" aria-label="Jurisdiction holdback profile">
      <header className="spread">
        <div>
          <h3>Jurisdiction Holdback Profile · {province}</h3>
          <p className="quiet">
            {profile.statute} {link('statute')}
          </p>
        </div>
        <b className="large">{formatRatePercent(profile.rate)}</b>
      </header>
      <div className="facts">
        <Details
          of={{
            'Statutory rate': exactPercent(profile.rate),
            'Lien period': `${profile.lienPeriodDays} days`,
            'Finishing holdback': exactPercent(profile.finishingRate),
            'Residential rate': exactPercent(profile.residentialRate),
          }}
        />
        <ul>
          {flags.map(({ label, on, note }) => (
            <li key={label}>
              <Tick on={on} />
              <span>
                {label} <span className="quiet small">{note}</span>
              </span>
            </li>
          ))}
        </ul>
      </div>
      {rateNote && (
        <Banner tone="yellow" printed>
          {rateNote}
        </Banner>
      )}
      {lienPeriodNote && (
        <p>
          <strong>Lien period:</strong> {lienPeriodNote}
        </p>
      )}
      <footer className="spread quiet small">
        Rules version {profile.audit.rulesVersion} · verified {profile.verifiedDate} · calculation aid, not legal advice — confirm at the
        source
        {link('Official statute')}
      </footer>
    </section>
  );
}
