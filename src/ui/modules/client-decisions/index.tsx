import { recordScreen } from '../../kit/index.ts';
import { approvals } from './approvals.tsx';
import { payments } from './payments.tsx';
import { selections } from './selections.tsx';

export default recordScreen({
  title: 'Client Decisions',
  line: project => `Selections · CO approvals · Online payments · ${project?.name ?? ''}`,
  tabs: [selections, approvals, payments],
});
