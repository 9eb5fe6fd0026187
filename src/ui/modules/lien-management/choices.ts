import { choices } from '../../kit/index.ts';

export const LIEN_STATUSES = choices({ filed: ['Filed', 'gray'], discharged: ['Discharged', 'gray'], expired: ['Expired', 'red'] });

export const LIEN_WAIVER_TYPES = [
  { id: 'conditional', label: 'Conditional Waiver', subtitle: 'Upon receipt of payment (cheque must clear)' },
  { id: 'unconditional', label: 'Unconditional Waiver', subtitle: 'Upon payment already received and cleared' },
];

export const WAIVER_STATUSES = choices({
  draft: ['DRAFT', 'gray'],
  sent: ['SENT', 'blue'],
  signed: ['SIGNED', 'yellow'],
  received: ['RECEIVED', 'green'],
});
