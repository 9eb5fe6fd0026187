import { CircleCheck, CircleMinus, Download, FileText, Lock, Mail } from 'lucide-react';
import { useState } from 'react';
import type { LegalDocument } from '../../../../contract/files.ts';
import { productIdentity } from '../../../../data/product.ts';
import { exactDateAndTime } from '../../../../rules/values/dates.ts';
import { api } from '../../../api.ts';
import { ActionButton, act, Banner, LegalDocViewer, SettingsSection, toast, useBusy } from '../../../kit/index.ts';
import { buildConsentRecord, CONSENT_ITEMS, consentInSettings, readConsent, saveConsent, withdrawConsent } from '../../../shell/index.ts';

const { privacyOfficerEmail } = productIdentity;

const LEGAL_DOCUMENTS: [LegalDocument, string][] = [
  ['EULA', 'End User License Agreement'],
  ['TERMS_OF_SERVICE', 'Terms of Service'],
  ['PRIVACY_POLICY', 'Privacy Policy'],
];

function LegalDocuments() {
  const [shown, setShown] = useState<LegalDocument>();
  return (
    <SettingsSection title="Legal Documents">
      <div className="line">
        {LEGAL_DOCUMENTS.map(([document, label]) => (
          <ActionButton key={document} label={label} icon={<FileText />} run={() => setShown(document)} />
        ))}
      </div>
      {shown && <LegalDocViewer doc={shown} open onClose={() => setShown(undefined)} />}
    </SettingsSection>
  );
}

/** Saving a consent never reports a failure, so both copies of the record are read back. */
async function isRecorded(item: string, granted: boolean): Promise<boolean> {
  const copies = [readConsent(), consentInSettings(await api.getSettings())];
  return copies.every(record => record?.items?.[item]?.granted === granted);
}

function YourConsent() {
  const [record, setRecord] = useState(readConsent);
  const isGranted = (item: string) => record?.items?.[item]?.granted === true;

  const change = async (item: string, granted: boolean) => {
    const answers = Object.fromEntries(CONSENT_ITEMS.map(({ id }) => [id, id === item || isGranted(id)]));
    await (granted ? saveConsent(buildConsentRecord(answers)) : withdrawConsent(item));
    if (!(await isRecorded(item, granted)))
      return toast.error(`Your consent could not be ${granted ? 'granted' : 'withdrawn'}. Please try again.`);
    setRecord(readConsent());
    toast.success(granted ? 'Consent granted.' : 'Consent withdrawn.');
  };

  return (
    <SettingsSection title="Your Consent">
      {!record && <p className="quiet">No consent record found.</p>}
      {record &&
        CONSENT_ITEMS.map(({ id, label, required }) => {
          const state = record.items?.[id];
          return (
            <div key={id} className="row consent">
              {state?.granted ? (
                <CircleCheck className="text-green" aria-label="Granted" />
              ) : (
                <CircleMinus className="quiet" aria-label="Not granted" />
              )}
              <div>
                {label} {required && <span className="quiet">(required)</span>}
                {state?.granted && state.at && <p className="quiet small">Granted at {exactDateAndTime(state.at)}</p>}
              </div>
              {!required && <ActionButton label={isGranted(id) ? 'Withdraw' : 'Grant'} run={() => change(id, !isGranted(id))} />}
            </div>
          );
        })}
    </SettingsSection>
  );
}

function ExportMyData() {
  const [exportData, exporting] = useBusy(() =>
    act(api.privacyExportData, {
      done: ({ tableCount, filePath }) => `Exported ${tableCount} tables to ${filePath}`,
      failed: reason => `Export failed: ${reason || 'unknown'}`,
    }),
  );
  return (
    <SettingsSection title="Export My Data" line="PIPEDA Principle 8 — Individual Access">
      <p>Get a copy of every record this app holds about you and your projects, in machine-readable JSON and CSV formats.</p>
      <div>
        <ActionButton
          label="Export My Data (.zip)"
          busyLabel="Exporting…"
          icon={<Download />}
          hint={
            exporting
              ? 'Building your export ZIP — this can take 30-60s for large databases'
              : 'Export every record this app holds about you as a .zip (JSON + CSV)'
          }
          run={exportData}
        />
      </div>
      <p className="quiet small">
        The export contains every database table plus your settings file, with a manifest documenting purposes and retention periods.
      </p>
    </SettingsSection>
  );
}

export const PrivacyDataPanel = () => (
  <>
    <header className="group-heading">
      <h2>
        <Lock /> Privacy & Your Data
      </h2>
      <p className="quiet">
        PIPEDA-compliant controls. Export everything we hold, withdraw any optional consent, or request account deletion by email.
      </p>
    </header>
    <SettingsSection title="Privacy Officer">
      <div>
        <a href={`mailto:${privacyOfficerEmail}`}>{privacyOfficerEmail}</a>
        <p className="quiet">
          For complaints, access requests, or correction requests not handled by the controls below. We respond within 30 days as required
          by PIPEDA.
        </p>
      </div>
    </SettingsSection>
    <LegalDocuments />
    <YourConsent />
    <ExportMyData />
    <SettingsSection title="Delete My Account" line="PIPEDA — Right to Withdraw / Delete" danger>
      <p>
        Account deletion is handled by email only, so that we can verify the request and confirm its completion. Write to the privacy
        officer with the subject “Account Deletion Request”: we remove the account and confirm it within 30 days. Your project data stays on
        this device under your control, untouched by the deletion.
      </p>
      <Banner tone="red">
        <span>
          <strong>Tax-record exception:</strong> billing and tax records are retained for seven years after issue, as the Canada Revenue
          Agency requires.
        </span>
      </Banner>
      <div>
        <a className="button danger" href={`mailto:${privacyOfficerEmail}?subject=${encodeURIComponent('Account Deletion Request')}`}>
          <Mail /> Request account deletion by email
        </a>
      </div>
    </SettingsSection>
  </>
);
