import type { HandlerTable } from '../core/dispatcher.ts';
import { budget } from './budget.ts';
import { budgetTransfers } from './budget-transfers.ts';
import { costEntries } from './cost-entries.ts';

export const costHandlers: HandlerTable[] = [budget, budgetTransfers, costEntries];
