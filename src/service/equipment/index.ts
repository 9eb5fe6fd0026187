import type { HandlerTable } from '../core/dispatcher.ts';
import { equipmentAllocations } from './allocations.ts';

export const equipmentHandlers: HandlerTable[] = [equipmentAllocations];
