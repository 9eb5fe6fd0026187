import type { HandlerTable } from '../core/dispatcher.ts';
import { taskDependencies } from './dependencies.ts';
import { scheduleTasks } from './tasks.ts';
import { weatherDays } from './weather-days.ts';

export const scheduleHandlers: HandlerTable[] = [scheduleTasks, weatherDays, taskDependencies];
