import { ShieldCheck } from 'lucide-react';
import { productIdentity } from '../../../../data/product.ts';
import {
  choice,
  flag,
  heading,
  number,
  SaveSettingsButton,
  type SettingField,
  SettingsFields,
  type SettingsFormRules,
  SettingsSection,
  shown,
  text,
  useSettingsForm,
} from '../../../kit/index.ts';
import { cloudAddress } from '../../../shell/index.ts';
import { RETENTION_PERIODS, SESSION_TIMEOUTS } from '../choices.ts';
import { SecurityEventLog } from './security-events.tsx';

const ACCESS_FIELDS: SettingField[] = [
  heading('Session & Access'),
  choice('session_timeout_minutes', 'Session timeout', SESSION_TIMEOUTS),
  number('max_login_attempts', 'Max login attempts', {
    whole: true,
    placeholder: '5',
    hint: 'Account is locked after this many consecutive failed login attempts (1–20).',
  }),
  flag('require_2fa', 'Enable two-factor authentication', {
    wide: true,
    hint: 'Require 2FA (cloud accounts only). Recorded as your policy; this application does not ask for a second factor.',
  }),
  heading('Password Policy'),
  number('password_min_length', 'Minimum password length', { whole: true, placeholder: '8', hint: 'From 8 to 32 characters.' }),
];

const COMPLEXITY_FIELDS: SettingField[] = [
  flag('password_require_upper', 'Require at least one uppercase letter'),
  flag('password_require_number', 'Require at least one number'),
  flag('password_require_special', 'Require at least one special character'),
];

const SAML_FIELDS: SettingField[] = [
  text('saml_entity_id', 'SAML Entity ID', { placeholder: 'https://yourcompany.example/saml' }),
  text('saml_idp_metadata_url', 'SAML IdP Metadata URL', { placeholder: 'https://idp.yourcompany.example/metadata.xml' }),
  shown(
    'SAML ACS URL (read-only)',
    () =>
      cloudAddress() ? <code className="selectable">{cloudAddress()}/auth/saml/acs</code> : 'A cloud service must be configured first.',
    { wide: true, hint: 'Enter this URL in your Identity Provider as the Assertion Consumer Service (ACS) URL.' },
  ),
  heading('Data Retention'),
  choice('audit_retention_days', 'Audit log retention', RETENTION_PERIODS, {
    hint: 'Audit trail entries older than this threshold will be archived. Changing to "Forever" retains all records indefinitely.',
  }),
];

const RULES: SettingsFormRules = {
  fields: [...ACCESS_FIELDS, ...COMPLEXITY_FIELDS, ...SAML_FIELDS],
  defaults: { session_timeout_minutes: '0', max_login_attempts: 5, password_min_length: 8, audit_retention_days: '365' },
  // Until a limit is stored the sign-in allows more attempts than the five shown here.
  storesDefaults: true,
};

export function SecuritySettingsPanel() {
  const form = useSettingsForm(RULES);
  const { supportEmail } = productIdentity;
  return (
    <SettingsSection title="Enterprise Security" icon={<ShieldCheck />}>
      <SettingsFields form={form} of={ACCESS_FIELDS} />
      <div className="complexity">
        <p className="field-label">Complexity requirements</p>
        <SettingsFields form={form} of={COMPLEXITY_FIELDS} />
      </div>
      <h3 className="ruled">SSO / SAML (Enterprise)</h3>
      <p className="quiet">
        SAML single sign-on is set up on the side of the cloud service. Write to <a href={`mailto:${supportEmail}`}>{supportEmail}</a> to
        have it enabled.
      </p>
      <SettingsFields form={form} of={SAML_FIELDS} />
      <SecurityEventLog />
      <footer>
        <SaveSettingsButton form={form} label="Save Security Settings" />
      </footer>
    </SettingsSection>
  );
}
