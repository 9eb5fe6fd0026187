import { choices, option, type SettingValues } from '../../kit/index.ts';

export const SETTINGS_PROVINCES = choices(['ON', 'BC', 'AB', 'QC', 'MB', 'SK', 'NS', 'NB', 'NL', 'PE', 'NT', 'NU', 'YT']);

export const COMPANY_ROLES = choices({
  gc: 'General Contractor (we hire subs)',
  sub: 'Subcontractor / Specialty Trade (we work for GCs)',
  both: 'Both — we GC some jobs and sub on others',
});

export const MARKETS = choices({ CA: 'Canada', US: 'United States' });
export const inUnitedStates = (settings: Partial<SettingValues>) => settings['market'] === 'US';
export const inCanada = (settings: Partial<SettingValues>) => !inUnitedStates(settings);
export const CURRENCIES = choices({ CAD: 'CAD — Canadian Dollar', USD: 'USD — US Dollar' });
export const CURRENCIES_WITH_SYMBOL = () => CURRENCIES.options.map(({ value, label }) => option(value, `${label} ($)`));
export const DATE_FORMATS = choices({ 'MMM d yyyy': 'Jan 1 2024', 'yyyy-MM-dd': '2024-01-01', 'dd/MM/yyyy': '01/01/2024' });
export const FIRST_DAYS = choices({ 0: 'Sunday', 1: 'Monday' });

export const REPORT_FREQUENCIES = choices({ none: 'Disabled', weekly: 'Weekly (every Monday)', monthly: 'Monthly (1st of month)' });

// Lists, since an object would sort "0" to the front.
export const SESSION_TIMEOUTS = () => [
  option('15', '15 minutes'),
  option('30', '30 minutes'),
  option('60', '1 hour'),
  option('240', '4 hours'),
  option('480', '8 hours'),
  option('0', 'Never'),
];
export const RETENTION_PERIODS = () => [
  option('90', '90 days'),
  option('180', '180 days'),
  option('365', '1 year'),
  option('730', '2 years'),
  option('0', 'Forever'),
];

export const SECURITY_EVENT_TYPES = choices({ login_success: 'green', login_failed: 'red', logout: 'gray', token_refresh: 'blue' });
