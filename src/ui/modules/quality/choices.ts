import { choices } from '../../kit/index.ts';

export const QUALITY_INSPECTION_TYPES = choices(['Pre-pour', 'Framing', 'Envelope', 'Electrical', 'Plumbing', 'Final', 'Other']);
export const QUALITY_RESULTS = choices({ Pass: 'green', Fail: 'red', Conditional: 'yellow' });
export const NCR_SEVERITIES = choices({ Minor: 'yellow', Major: 'orange', Critical: 'red' });
export const NCR_STATUSES = choices({ Open: 'blue', 'Under Review': 'yellow', Corrected: 'cyan', Closed: 'green', Voided: 'gray' });
