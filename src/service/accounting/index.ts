import type { HandlerTable } from '../core/dispatcher.ts';
import { bankReconciliation } from './bank-reconciliation.ts';
import { booksLock } from './books-lock.ts';
import { depreciation } from './depreciation.ts';
import { gstHstReturn } from './gst-hst-return.ts';
import { overhead } from './overhead.ts';
import { t5018 } from './t5018.ts';

export const accountingHandlers: HandlerTable[] = [bankReconciliation, overhead, booksLock, gstHstReturn, depreciation, t5018];
