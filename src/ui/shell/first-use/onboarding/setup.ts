import { ONBOARDING_COMPLETED, ONBOARDING_TRADE_DEFAULTS, STARTER_SETTINGS } from '../../../../data/onboarding.ts';
import { getTaxRate } from '../../../../rules/law/tax.ts';
import { isCompletedFlag } from '../../../../rules/projects/first-use.ts';
import type { Settings } from '../../../kit/data/app-context.ts';

/** Each field is saved as the setting of its name. */
export const SETUP_DEFAULTS = {
  company_name: '',
  contact_name: '',
  contact_title: '',
  phone: '',
  email: '',
  address: '',
  trade_type: 'Cladding / Exterior',
  province: 'ON',
  tax_rate: 0.13,
  labour_type: 'Non-Union',
  labour_rate: 52,
  wsib_rate: 2.45,
  default_overhead: 15,
  default_profit: 10,
};
export type Setup = typeof SETUP_DEFAULTS;

/** The keys under which the rest of the application reads these fields. */
const READ_AS: Partial<Record<string, string>> = {
  province: 'default_province',
  default_overhead: 'overhead_pct',
  default_profit: 'profit_pct',
  phone: 'company_phone',
};

/** A trade without rates of its own keeps the last ones. */
export const tradeChange = (trade: string): Partial<Setup> => ({ trade_type: trade, ...ONBOARDING_TRADE_DEFAULTS.get(trade) });

export const provinceChange = (province: string): Partial<Setup> => ({ province, tax_rate: Number(getTaxRate(province).toFixed(5)) });

/**
 * What the wizard saves of its form, given the settings as they were read at that moment. The wizard can come up on a
 * company that is long set up, after a failed read: a stored value gives way only to a field that was edited.
 */
export function setupToSave(edits: Partial<Setup>, stored: Settings, skipped: boolean): Record<string, string | number> {
  const wasRead = Object.keys(stored).length > 0;
  const isNew = !isCompletedFlag(stored[ONBOARDING_COMPLETED]);
  // The starter values of a new installation are nobody's choice, unlike those that the user just saw and accepted.
  const isUnset = (key: string) => wasRead && (!stored[key] || (isNew && stored[key] === STARTER_SETTINGS[key]));

  const entries = Object.entries({ ...SETUP_DEFAULTS, ...edits }).flatMap(([field, value]) => {
    const alias = skipped ? undefined : READ_AS[field];
    const keys = alias ? [field, alias] : [field];
    return keys.filter(key => field in edits || (isUnset(field) && isUnset(key))).map(key => [key, value]);
  });
  return Object.fromEntries(entries);
}
