import { recordScreen } from '../../kit/index.ts';
import { Approvals } from './approvals.tsx';
import { Payments } from './payments.tsx';
import { Selections } from './selections.tsx';

export default recordScreen({
  title: 'Client Decisions',
  line: project => `Selections · CO approvals · Online payments · ${project?.name ?? ''}`,
  tabs: [Selections, Approvals, Payments],
});
