import type { HandlerTable } from '../core/dispatcher.ts';
import { bankReconciliation } from './bank-reconciliation.ts';
import { overhead } from './overhead.ts';

export const accountingHandlers: HandlerTable[] = [bankReconciliation, overhead];
