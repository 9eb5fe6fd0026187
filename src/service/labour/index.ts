import type { HandlerTable } from '../core/dispatcher.ts';
import { crewSheets } from './crew-sheets.ts';
import { timeClock } from './time-clock.ts';

export const labourHandlers: HandlerTable[] = [timeClock, crewSheets];
