/** The settings of a new installation. */
export const STARTER_SETTINGS: Record<string, string> = {
  company_name: '',
  company_address: '',
  company_phone: '',
  company_email: '',
  gst_number: '',
  wsib_number: '',
  province: 'ON',
  overhead_pct: '12',
  profit_pct: '10',
  bond_pct: '1.5',
  date_format: 'MMM d, yyyy',
  currency: 'CAD',
  first_run_complete: '0',
};

/** Set in the settings and in the interface store once the welcome wizard is done. */
export const ONBOARDING_COMPLETED = 'hbk_onboarding_completed_v1';

export const ONBOARDING_PROVINCES = ['ON', 'BC', 'AB', 'QC', 'NS', 'NB', 'MB', 'SK', 'PE', 'NL', 'NT', 'NU', 'YT'];

/** The compensation board's rate per $100 of payroll, and dollars per hour. */
export const ONBOARDING_TRADE_DEFAULTS = new Map<string, { wsib_rate: number; labour_rate: number }>([
  ['General Contractor', { wsib_rate: 5.16, labour_rate: 58 }],
  ['Cladding / Exterior', { wsib_rate: 2.45, labour_rate: 52 }],
  ['Roofing', { wsib_rate: 9.92, labour_rate: 48 }],
  ['HVAC', { wsib_rate: 2.05, labour_rate: 60 }],
  ['Electrical', { wsib_rate: 1.52, labour_rate: 65 }],
  ['Plumbing', { wsib_rate: 2.2, labour_rate: 62 }],
  ['Drywall', { wsib_rate: 3.31, labour_rate: 45 }],
  ['Framing', { wsib_rate: 5.16, labour_rate: 50 }],
  ['Concrete', { wsib_rate: 6.16, labour_rate: 52 }],
  ['Glazing', { wsib_rate: 4.31, labour_rate: 55 }],
  ['Flooring', { wsib_rate: 2.66, labour_rate: 48 }],
  ['Painting', { wsib_rate: 2.1, labour_rate: 42 }],
  ['Landscaping', { wsib_rate: 4.3, labour_rate: 40 }],
  ['Demolition', { wsib_rate: 9.1, labour_rate: 50 }],
  ['Excavation', { wsib_rate: 6.5, labour_rate: 55 }],
  ['Other', { wsib_rate: 3, labour_rate: 50 }],
]);
