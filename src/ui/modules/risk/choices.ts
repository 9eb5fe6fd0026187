import { choices } from '../../kit/index.ts';

export const RISK_CATEGORIES = choices(
  ['Financial', 'Schedule', 'Technical', 'Safety', 'Weather', 'Regulatory', 'Subcontractor', 'Other'],
  'gray',
);
export const RISK_RESPONSES = choices(['Accept', 'Avoid', 'Mitigate', 'Transfer']);
export const RISK_STATUSES = choices({ Open: 'blue', Active: 'orange', Mitigated: 'green', Closed: 'gray', Accepted: 'gray' });
export const RISK_LEVELS = choices({ Low: 'green', Medium: 'yellow', High: 'orange', Critical: 'red' });

/** The labels of the ratings 1 to 5, in this order. */
export const PROBABILITY_LABELS = ['Rare', 'Unlikely', 'Possible', 'Likely', 'Almost Certain'];
export const IMPACT_LABELS = ['Negligible', 'Minor', 'Moderate', 'Major', 'Catastrophic'];
