import type { HandlerTable } from '../core/dispatcher.ts';
import { scheduleOfValues } from './schedule-of-values.ts';

export const billingHandlers: HandlerTable[] = [scheduleOfValues];
