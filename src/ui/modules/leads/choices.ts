import { choices } from '../../kit/data/choices.ts';

export const LEAD_STAGES = choices({
  prospect: ['Prospect', 'gray'],
  qualified: ['Qualified', 'blue'],
  proposal: ['Proposal', 'purple'],
  negotiation: ['Negotiation', 'yellow'],
  won: ['Won', 'green'],
  lost: ['Lost', 'red'],
  on_hold: ['On Hold', 'orange'],
});

export const LEAD_SOURCES = choices([
  'Referral',
  'Cold Call',
  'RFP / Tender',
  'Existing Client',
  'Website',
  'LinkedIn',
  'Trade Show',
  'Networking Event',
  'Partner',
  'Other',
]);

export const LEAD_PROJECT_TYPES = choices([
  'ICI',
  'Commercial',
  'Industrial',
  'Institutional',
  'Residential — Single Family',
  'Residential Multi',
  'Mixed Use',
  'Civil / Infrastructure',
  'Landscaping',
  'Renovation',
  'Design-Build',
  'Other',
]);

export const BLANK_LEAD = {
  company_name: '',
  stage: 'prospect',
  source: 'Referral',
  estimated_value: 0,
  probability: 20,
  project_type: 'Commercial',
};
