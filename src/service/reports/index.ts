import type { HandlerTable } from '../core/dispatcher.ts';
import { reportBundle } from './bundle.ts';
import { reportCosts } from './costs.ts';
import { projectSummaries } from './summaries.ts';

export const reportsHandlers: HandlerTable[] = [reportBundle, reportCosts, projectSummaries];
