import type { HandlerTable } from '../core/dispatcher.ts';
import { closeoutLists } from './lists.ts';

export const closeoutHandlers: HandlerTable[] = [closeoutLists];
