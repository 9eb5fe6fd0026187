import { recordScreen } from '../../kit/index.ts';
import { FieldLog } from './field-log.tsx';
import { DailyReports } from './reports.tsx';
import './daily-reports.css';

const FIELD_LOG = 'Field Log · crew hours → labour cost';

const DailyLogHub = recordScreen({
  title: 'Daily Log',
  tabs: [
    { title: 'Daily Reports', Component: DailyReports },
    { title: FIELD_LOG, Component: FieldLog },
  ],
});

export const FieldLogEntry = () => <DailyLogHub tab={FIELD_LOG} />;
export default DailyLogHub;
