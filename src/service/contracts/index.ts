import type { HandlerTable } from '../core/dispatcher.ts';
import { contractLibrary } from './library.ts';

export const contractsHandlers: HandlerTable[] = [contractLibrary];
