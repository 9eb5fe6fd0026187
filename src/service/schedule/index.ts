import type { HandlerTable } from '../core/dispatcher.ts';
import { taskDependencies } from './dependencies.ts';
import { weatherDays } from './weather-days.ts';

export const scheduleHandlers: HandlerTable[] = [weatherDays, taskDependencies];
