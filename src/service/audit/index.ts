import type { HandlerTable } from '../core/dispatcher.ts';
import { projectLog } from './project-log.ts';

export const auditHandlers: HandlerTable[] = [projectLog];
