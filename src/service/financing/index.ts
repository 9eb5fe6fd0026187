import type { HandlerTable } from '../core/dispatcher.ts';
import { bonding } from './bonding.ts';

export const financingHandlers: HandlerTable[] = [bonding];
