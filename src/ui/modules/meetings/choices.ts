import { choices } from '../../kit/index.ts';

export const MEETING_TYPES = choices(['Site Meeting', 'Progress', 'Owner', 'Design', 'Coordination', 'Safety']);
export const MEETING_STATUSES = choices({ Scheduled: 'blue', 'In Progress': 'yellow', Completed: 'green', Cancelled: 'gray' });
export const ACTION_PRIORITIES = choices({ Low: 'gray', Medium: 'blue', High: 'yellow', Urgent: 'red' });
export const ACTION_STATUSES = choices({ Open: 'blue', 'In Progress': 'yellow', Complete: 'green', Deferred: 'gray' });
