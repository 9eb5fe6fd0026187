import type { Row } from '../schema/tables.ts';
import { type Id, read, records, type Saved, write } from './operation.ts';

type Period = { projectId: Id; fromDate?: string; toDate?: string };

export type TimeClockList = 'entries' | 'geofences';
type PunchId = number | string;
/** A list as a whole, or only what changed in it, so that two computers can punch at the same time. */
export type TimeClockSave =
  | { key?: TimeClockList; data: unknown }
  | { key?: 'entries'; put?: { id: PunchId }[]; remove?: PunchId[] }
  /** By project id. */
  | { key: 'geofences'; put?: Record<string, unknown>; remove?: Id[] };

export const labour = {
  listCrewTimeSheets: read<(period: Period) => Row<'crew_time_sheets'>[]>(),
  saveCrewTimeSheet: write<(sheet: Saved<'crew_time_sheets'>) => { id: Id }>(),
  ...records('crew_time_sheets', { remove: 'deleteCrewTimeSheet' }),
  pushTimeSheetsToCost: write<(period: Period) => { pushed: number }>(),
  getCertifiedPayroll: read<(week: { projectId?: Id | null; weekEnding: string }) => Row<'certified_payroll'> | undefined>(),
  saveCertifiedPayroll: write<(payroll: Omit<Saved<'certified_payroll'>, 'entries'> & { entries?: string | object[] }) => { id: Id }>(),

  ...records('workers', { list: 'getWorkers', save: 'saveWorker', remove: 'deleteWorker', order: 'name' }),
  ...records('worker_certifications', {
    list: 'getWorkerCertifications',
    save: 'saveWorkerCertification',
    remove: 'deleteWorkerCertification',
    by: 'subcontractor_id',
    order: 'expiry_date',
    all: {},
  }),
  ...records('workforce_schedules', {
    list: 'getWorkforceSchedules',
    save: 'saveWorkforceSchedule',
    remove: 'deleteWorkforceSchedule',
    by: 'project_id',
    order: '-shift_date',
    all: {},
  }),
  getTimeClock: read<(list?: TimeClockList) => unknown>({ channel: 'timeclock:get' }),
  saveTimeClock: write<(list: TimeClockSave) => { key: TimeClockList }>({ channel: 'timeclock:save' }),
};
