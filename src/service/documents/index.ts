import type { HandlerTable } from '../core/dispatcher.ts';
import { documentRecords } from './records.ts';

export const documentsHandlers: HandlerTable[] = [documentRecords];
