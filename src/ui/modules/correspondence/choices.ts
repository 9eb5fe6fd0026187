import { choices } from '../../kit/index.ts';

export const CORRESPONDENCE_TYPES = choices({ Letter: 'purple', Email: 'blue', Memo: 'gray', Notice: 'yellow', Claim: 'red' });
export const CORRESPONDENCE_DIRECTIONS = choices({ Sent: 'purple', Received: 'blue' });
export const CORRESPONDENCE_PRIORITIES = choices({ Low: 'gray', Normal: 'blue', High: 'yellow', Urgent: 'red' });
export const CORRESPONDENCE_STATUSES = choices({ Unread: 'blue', Read: 'gray', Responded: 'green', Filed: 'cyan' });
