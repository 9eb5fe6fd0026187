import type { HandlerTable } from '../core/dispatcher.ts';
import { budget } from './budget.ts';
import { budgetTransfers } from './budget-transfers.ts';
import { cashFlow } from './cash-flow.ts';
import { costEntries } from './cost-entries.ts';
import { earnedValue } from './earned-value.ts';
import { costEntryChanges } from './entry-changes.ts';
import { scopeCascades } from './scopes.ts';

export const costHandlers: HandlerTable[] = [budget, budgetTransfers, costEntries, costEntryChanges, scopeCascades, cashFlow, earnedValue];
