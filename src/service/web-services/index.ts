import type { HandlerTable } from '../core/dispatcher.ts';
import { addressSearch } from './addresses.ts';
import { weather } from './weather.ts';

export const webServicesHandlers: HandlerTable[] = [addressSearch, weather];
