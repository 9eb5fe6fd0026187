import type { Row } from '../schema/tables.ts';
import { type Id, read, records, type Saved, write } from './operation.ts';

/** A photo as the gallery shows it: without picture and thumbnail, which are read when they come into sight. */
export type ListedPhoto = Pick<
  Row<'site_photos'>,
  'id' | 'project_id' | 'taken_at' | 'is_360' | 'gps_lat' | 'gps_lon' | 'scope' | 'phase' | 'tags' | 'notes'
>;

export const site = {
  ...records('daily_reports', {
    list: 'getDailyReports',
    save: 'saveDailyReport',
    by: 'project_id',
    order: '-report_date, -id',
  }),
  /** Newest first, with what the list of days and the month's figures need. */
  getFieldLogs: read<(project: Id) => Pick<Row<'field_logs'>, 'date' | 'weather' | 'workforce_count' | 'hours_worked' | 'delays'>[]>(),
  getFieldLog: read<(project: Id, date: string) => Row<'field_logs'> | null>(),
  saveFieldLog: write<(log: Saved<'field_logs'>) => { id: Id }>(),
  /**
   * Posts the stored day's labour cost exactly once. Returns the cost entry, or null when the day costs nothing. `sameLabour`: the last
   * save changed neither workers nor hours nor rate, so that an entry posted before stays as it is.
   */
  postFieldLogLabour: write<(project: Id, date: string, sameLabour?: boolean) => { id: Id | null }>(),
  /** Newest first. */
  getSitePhotos: read<(project: Id) => ListedPhoto[]>(),
  /** A data URL of at most 400 pixels a side. */
  getSitePhotoThumbnail: read<(id: Id) => string | null>(),
  getSitePhoto: read<(id: Id) => Row<'site_photos'> | null>(),
  /** Makes the thumbnail of a picture that it is sent. */
  saveSitePhoto: write<(photo: Saved<'site_photos'>) => { id: Id }>(),
  ...records('site_photos', { remove: 'deleteSitePhoto' }),
  ...records('site_visitors', {
    list: 'getSiteVisitors',
    save: 'saveSiteVisitor',
    remove: 'deleteSiteVisitor',
    by: 'project_id',
    order: '-check_in',
    all: {},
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

  // No screen calls these.
  ...records('field_reports', { list: 'getFieldReports', save: 'saveFieldReport', by: 'project_id', order: '-report_date' }),
  ...records('field_photos', { list: 'getFieldPhotos', save: 'saveFieldPhoto', by: 'report_id' }),
  ...records('daily_reports', { remove: 'deleteDailyReport' }),
  getDailyReport: read<(id: Id) => Row<'daily_reports'> | undefined>(),
  ...records('voice_logs', {
    list: 'getVoiceLogs',
    save: 'saveVoiceLog',
    remove: 'deleteVoiceLog',
    by: 'project_id',
    order: '-log_date, -id',
  }),
};
