import type { HandlerTable } from '../core/dispatcher.ts';
import { dailyReports } from './daily-reports.ts';
import { fieldLogs } from './field-logs.ts';

export const siteHandlers: HandlerTable[] = [fieldLogs, dailyReports];
