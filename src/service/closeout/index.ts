import type { HandlerTable } from '../core/dispatcher.ts';
import { closeoutLists } from './lists.ts';
import { closeoutSteps } from './steps.ts';

export const closeoutHandlers: HandlerTable[] = [closeoutLists, closeoutSteps];
