import type { HandlerTable } from '../core/dispatcher.ts';
import { progressClaims } from './claims.ts';
import { contractValues } from './contract-value.ts';
import { scheduleFromEstimate } from './from-estimate.ts';
import { receivables } from './receivables.ts';
import { scheduleOfValues } from './schedule-of-values.ts';
import { settlement } from './settlement.ts';

export const billingHandlers: HandlerTable[] = [
  progressClaims,
  contractValues,
  scheduleFromEstimate,
  receivables,
  scheduleOfValues,
  settlement,
];
