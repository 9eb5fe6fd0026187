import type { HandlerTable } from '../core/dispatcher.ts';
import { reportBundle } from './bundle.ts';
import { projectSummaries } from './summaries.ts';

export const reportsHandlers: HandlerTable[] = [reportBundle, projectSummaries];
