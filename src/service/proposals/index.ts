import type { HandlerTable } from '../core/dispatcher.ts';
import { proposalRecords } from './records.ts';
import { proposalTemplates } from './templates.ts';

export const proposalsHandlers: HandlerTable[] = [proposalTemplates, proposalRecords];
