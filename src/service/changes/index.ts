import type { HandlerTable } from '../core/dispatcher.ts';
import { changeOrders } from './change-orders.ts';

export const changesHandlers: HandlerTable[] = [changeOrders];
