import type { HandlerTable } from '../core/dispatcher.ts';
import { bidQuotes } from './quotes.ts';
import { bidTracker } from './tracker.ts';

export const bidsHandlers: HandlerTable[] = [bidTracker, bidQuotes];
