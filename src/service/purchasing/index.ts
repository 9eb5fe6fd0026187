import type { HandlerTable } from '../core/dispatcher.ts';
import { purchaseOrders } from './orders.ts';
import { procurementChain, procurementLog } from './procurement.ts';
import { stockMovements } from './stock.ts';

export const purchasingHandlers: HandlerTable[] = [purchaseOrders, procurementChain, procurementLog, stockMovements];
