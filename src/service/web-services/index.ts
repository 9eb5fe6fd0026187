import type { HandlerTable } from '../core/dispatcher.ts';
import { addressSearch } from './addresses.ts';
import { cloudHealth } from './cloud-health.ts';
import { weather } from './weather.ts';

export const webServicesHandlers: HandlerTable[] = [cloudHealth, addressSearch, weather];
