import type { HandlerTable } from '../core/dispatcher.ts';
import { closeoutChecklist, closeoutLists } from './lists.ts';
import { closeoutSteps } from './steps.ts';

export const closeoutHandlers: HandlerTable[] = [closeoutChecklist, closeoutLists, closeoutSteps];
