import { joinFilled } from './text.ts';
import { trimmed } from './values.ts';

type Settings = Readonly<Record<string, unknown>> | null | undefined;

const setting = (settings: Settings, ...keys: string[]): string => keys.map(key => trimmed(settings?.[key])).find(text => text) ?? '';

/** The code of the company's province or state. */
export const companyRegion = (settings: Settings): string =>
  setting(settings, 'market') === 'US'
    ? setting(settings, 'company_province', 'default_state') || 'TX'
    : setting(settings, 'company_province', 'default_province') || 'ON';

/** City, province and postal code: "Toronto ON  M5V 2T6". */
export const companyCityLine = (settings: Settings): string =>
  // The default province alone is no address.
  setting(settings, 'company_city', 'company_postal', 'company_address', 'company_name') &&
  joinFilled('  ', joinFilled(' ', setting(settings, 'company_city'), companyRegion(settings)), setting(settings, 'company_postal'));

export const companyAddressLine = (settings: Settings): string =>
  joinFilled(', ', setting(settings, 'company_address').replace(/\s*[\r\n]\s*/g, ', '), companyCityLine(settings));
