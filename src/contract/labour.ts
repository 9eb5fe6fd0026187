import type { Row } from '../schema/tables.ts';
import { type Id, read, records, type Saved, write } from './operation.ts';

type Period = { projectId: Id; fromDate?: string; toDate?: string };
export type TimeClockList = 'entries' | 'geofences';

export const labour = {
  listCrewTimeSheets: read<(period: Period) => Row<'crew_time_sheets'>[]>({ later: true }),
  saveCrewTimeSheet: write<(sheet: Saved<'crew_time_sheets'>) => { id: Id }>({ later: true }),
  ...records('crew_time_sheets', { remove: 'deleteCrewTimeSheet' }),
  pushTimeSheetsToCost: write<(period: Period) => unknown>({ later: true }),
  getCertifiedPayroll: read<(week: { projectId?: Id | null; weekEnding: string }) => Row<'certified_payroll'> | undefined>({ later: true }),
  saveCertifiedPayroll: write<(payroll: Omit<Saved<'certified_payroll'>, 'entries'> & { entries?: unknown }) => { id: Id }>({
    later: true,
  }),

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
  saveTimeClock: write<(list: { key: TimeClockList; data: unknown }) => { key: TimeClockList }>({ channel: 'timeclock:save' }),
};
