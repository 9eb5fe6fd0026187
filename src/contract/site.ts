import type { Row } from '../schema/tables.ts';
import { type Id, read, records, type Saved, write } from './operation.ts';

export const site = {
  ...records('field_reports', { list: 'getFieldReports', save: 'saveFieldReport', by: 'project_id', order: '-report_date' }),
  ...records('field_photos', { list: 'getFieldPhotos', save: 'saveFieldPhoto', by: 'report_id' }),
  ...records('daily_reports', {
    list: 'getDailyReports',
    save: 'saveDailyReport',
    remove: 'deleteDailyReport',
    by: 'project_id',
    order: '-report_date',
  }),
  getDailyReport: read<(id: Id) => Row<'daily_reports'> | undefined>(),
  getFieldLogs: read<(project: Id) => { date: string }[]>(),
  getFieldLog: read<(project: Id, date: string) => Row<'field_logs'> | null>(),
  saveFieldLog: write<(log: Saved<'field_logs'>) => { id: Id }>(),
  ...records('site_photos', {
    list: 'getSitePhotos',
    save: 'saveSitePhoto',
    remove: 'deleteSitePhoto',
    by: 'project_id',
    order: '-taken_at, -id',
    limit: 500,
  }),
  ...records('site_visitors', {
    list: 'getSiteVisitors',
    save: 'saveSiteVisitor',
    remove: 'deleteSiteVisitor',
    by: 'project_id',
    order: '-check_in',
    all: {},
  }),
  ...records('voice_logs', {
    list: 'getVoiceLogs',
    save: 'saveVoiceLog',
    remove: 'deleteVoiceLog',
    by: 'project_id',
    order: '-log_date, -id',
  }),
  ...records('concrete_pours', {
    list: 'getConcretePours',
    save: 'saveConcretePour',
    remove: 'deleteConcretePour',
    by: 'project_id',
    order: '-pour_date, -id',
  }),
  ...records('weld_logs', {
    list: 'getWeldLogs',
    save: 'saveWeldLog',
    remove: 'deleteWeldLog',
    by: 'project_id',
    order: '-weld_date, -id',
  }),
  ...records('embed_logs', {
    list: 'getEmbedLogs',
    save: 'saveEmbedLog',
    remove: 'deleteEmbedLog',
    by: 'project_id',
    order: '-installed_date, -id',
  }),
};
