import type { HandlerTable } from '../core/dispatcher.ts';
import { insurancePolicies } from './policies.ts';

export const insuranceHandlers: HandlerTable[] = [insurancePolicies];
