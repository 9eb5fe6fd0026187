import type { HandlerTable } from '../core/dispatcher.ts';
import { bankReconciliation } from './bank-reconciliation.ts';
import { booksLock } from './books-lock.ts';
import { gstHstReturn } from './gst-hst-return.ts';
import { overhead } from './overhead.ts';

export const accountingHandlers: HandlerTable[] = [bankReconciliation, overhead, booksLock, gstHstReturn];
