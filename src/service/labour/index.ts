import type { HandlerTable } from '../core/dispatcher.ts';
import { timeClock } from './time-clock.ts';

export const labourHandlers: HandlerTable[] = [timeClock];
