import { ONBOARDING_COMPLETED } from '../../../../data/onboarding.ts';
import { api } from '../../../api.ts';
import type { Settings } from '../../../kit/data/app-context.ts';
import { outcomeOf } from '../../../kit/data/outcome.ts';
import { stored } from '../../../kit/data/stored.ts';
import { saveSettings } from '../../session/app.tsx';
import { buildConsentRecord, consentInSettings, readConsent, saveConsent } from '../consent.ts';
import { type Setup, setupToSave } from './setup.ts';

/** Saves what the wizard collected. Skipping never replaces a consent record, nor one that merely could not be read. */
export async function completeOnboarding(edits: Partial<Setup>, consents: Record<string, boolean>, skipped: boolean): Promise<void> {
  stored.set(ONBOARDING_COMPLETED, 1);
  const read = outcomeOf(await api.getSettings());
  const settings: Settings = read.ok ? read.value : {};
  const mayHaveConsent = Object.keys(settings).length === 0 || consentInSettings(settings) || readConsent();
  const recordsConsent = !skipped || !mayHaveConsent;

  await Promise.all([
    recordsConsent && saveConsent(buildConsentRecord(consents)),
    saveSettings({
      ...setupToSave(edits, settings, skipped),
      ...(recordsConsent && { hbk_consent_telemetry: consents['telemetry'], hbk_consent_marketing: consents['marketing'] }),
      [ONBOARDING_COMPLETED]: 'true',
    }),
  ]);
}
