import { recordScreen } from '../../kit/index.ts';
import { CrewTimeSheets } from './crew-sheets.tsx';
import { LiveClock } from './live-clock.tsx';
import './time-clock.css';

export default recordScreen({
  title: 'Time Clock',
  line: project => `GPS-verified time tracking · Geofencing · ${project?.name ?? 'No project'}`,
  tabs: [LiveClock, { title: 'Crew Time Sheets', Component: CrewTimeSheets }],
});
