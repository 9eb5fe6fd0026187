import { productIdentity } from '../../../../data/product.ts';
import { api } from '../../../api.ts';
import { SettingsHelpBox, SettingsSection, useRead } from '../../../kit/index.ts';
import { Fact } from '../fact.tsx';
import { type LegalNotice, legalNotices } from './legal-notices.ts';
import { SoftwareUpdates } from './software-updates.tsx';

const LegalPanel = ({ title, tone, paragraphs }: LegalNotice) => (
  <section className={`box legal-panel tone-${tone}`}>
    <h3>{title}</h3>
    {paragraphs.map(text => (
      <p key={text}>{text}</p>
    ))}
  </section>
);

export function About() {
  const { data: version } = useRead(api.getVersion);
  const { data: path } = useRead(api.getDbPath);
  const { displayName, companyName, governingProvince, supportEmail } = productIdentity;
  return (
    <>
      <SettingsHelpBox title="About this section">
        <p>
          This tab shows the application version, software updates and the legal disclaimers that bear on construction project management in
          Ontario. Updates are found on request, downloaded automatically and applied on restart.
        </p>
      </SettingsHelpBox>
      <SettingsHelpBox title="What is Audit Trail and why is it important?">
        <p>
          An audit trail entry records who created, edited or deleted a record and when, the values before and after, and the project and
          module affected.
        </p>
        <p>
          It serves dispute resolution, accountability for financial changes, proof of prompt-payment and holdback deadlines under the
          Ontario Construction Act, lien protection, and requests from auditors or the CRA.
        </p>
        <p>It runs by itself. Open it from the Audit Trail module, on the ribbon's Admin tab.</p>
        <p>
          <strong>This version enters only deleted projects and screen errors there,</strong> not everyday edits. Changes to user accounts
          have their own log in Users & Team.
        </p>
      </SettingsHelpBox>
      <div className="tiles-row">
        <Fact label="Application" value={displayName} />
        <Fact label="Version" value={version || '—'} />
        <Fact label="Platform" value="Desktop (Node.js and Chromium)" />
      </div>
      <Fact label="Local Database Path" value={path || 'Unknown'} />
      <SoftwareUpdates />
      {legalNotices(new Date()).map(notice => (
        <LegalPanel key={notice.title} {...notice} />
      ))}
      <SettingsSection title="Developer Contact & Support">
        <p>
          <strong>{companyName}</strong> · Product support and privacy · {governingProvince}, Canada
          <br />
          For support and privacy questions, write to <a href={`mailto:${supportEmail}`}>{supportEmail}</a>.
        </p>
      </SettingsSection>
    </>
  );
}
