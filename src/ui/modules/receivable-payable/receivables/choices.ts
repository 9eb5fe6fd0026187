import { choices } from '../../../kit/data/choices.ts';

export const CLAIM_STATUSES = choices({
  draft: ['Draft', 'gray'],
  submitted: ['Submitted', 'indigo'],
  approved: ['Approved', 'blue'],
  paid: ['Paid', 'green'],
  disputed: ['Disputed', 'red'],
});

export const PAYMENT_TERMS = choices(['Net 15', 'Net 30', 'Net 45', 'Due on Receipt']);

/** The workers' compensation boards, as the clearance button names them. */
export const WCB_LABELS: Partial<Record<string, string>> = {
  ON: 'WSIB ON',
  BC: 'WorkSafeBC',
  AB: 'WCB Alberta',
  QC: 'CNESST',
  MB: 'WCB Manitoba',
  SK: 'WCB Saskatchewan',
  NS: 'WCB Nova Scotia',
  NB: 'WorkSafeNB',
  NL: 'WorkplaceNL',
  PE: 'WCB PEI',
  NT: 'WSCC',
  NU: 'WSCC',
  YT: 'Yukon WCB',
};
