import type { HandlerTable } from '../core/dispatcher.ts';
import { fieldLogs } from './field-logs.ts';

export const siteHandlers: HandlerTable[] = [fieldLogs];
