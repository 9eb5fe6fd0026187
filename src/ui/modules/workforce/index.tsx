import { recordScreen } from '../../kit/index.ts';
import { certifications } from './certifications.tsx';
import { roster } from './roster.tsx';
import { shifts } from './shifts.tsx';

export default recordScreen({
  title: 'Workforce Scheduling',
  line: project => project?.name ?? '',
  tabs: [shifts, roster, certifications],
});
