import type { HandlerTable } from '../core/dispatcher.ts';
import { dailyReports } from './daily-reports.ts';
import { fieldLogs } from './field-logs.ts';
import { labourPosting } from './labour-posting.ts';
import { sitePhotos } from './photos.ts';

export const siteHandlers: HandlerTable[] = [fieldLogs, dailyReports, labourPosting, sitePhotos];
