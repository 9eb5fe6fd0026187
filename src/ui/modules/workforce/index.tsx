import { recordScreen } from '../../kit/index.ts';
import { Certifications } from './certifications.tsx';
import { Roster } from './roster.tsx';
import { Shifts } from './shifts.tsx';

export default recordScreen({
  title: 'Workforce Scheduling',
  line: project => project?.name ?? '',
  tabs: [Shifts, Roster, Certifications],
});
