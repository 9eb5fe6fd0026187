import type { HandlerTable } from '../core/dispatcher.ts';
import { deficiencies } from './deficiencies.ts';

export const qualityHandlers: HandlerTable[] = [deficiencies];
