import type { HandlerTable } from '../core/dispatcher.ts';
import { sustainabilityRecords } from './records.ts';

export const sustainabilityHandlers: HandlerTable[] = [sustainabilityRecords];
