import type { HandlerTable } from '../core/dispatcher.ts';
import { closeoutChecklist } from './checklist.ts';
import { closeoutLists } from './lists.ts';
import { closeoutSteps } from './steps.ts';

export const closeoutHandlers: HandlerTable[] = [closeoutChecklist, closeoutLists, closeoutSteps];
