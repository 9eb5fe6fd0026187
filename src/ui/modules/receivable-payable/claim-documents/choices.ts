import { CLAIM_CONTRACT_TYPES } from '../../../../rules/billing/claim-documents.ts';
import { choices } from '../../../kit/index.ts';

export const CONTRACT_TYPES = choices(Object.fromEntries(CLAIM_CONTRACT_TYPES.map(({ id, label }) => [id, label])));

export const CLAIM_DOCUMENT_STATUSES = choices({
  draft: 'Draft',
  submitted: ['Submitted', 'blue'],
  certified: ['Certified', 'green'],
  approved: 'Approved',
  paid: 'Paid',
  disputed: 'Disputed',
});

export const UNIT_PRICE_UNITS = choices(['ea', 'sf', 'lf', 'sy', 'cy', 'm²', 'm', 'hr', 'ton', 'kg', 'ls']);
