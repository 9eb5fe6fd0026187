import type { Handlers } from '../../contract/operation.ts';
import type { site } from '../../contract/site.ts';
import { rowById } from '../core/database.ts';

export const dailyReports: Handlers<typeof site> = {
  getDailyReport: id => rowById('daily_reports', id),
};
