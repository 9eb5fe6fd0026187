import type { HandlerTable } from '../core/dispatcher.ts';
import { documentPrinting } from './documents.ts';

export const printingHandlers: HandlerTable[] = [documentPrinting];
