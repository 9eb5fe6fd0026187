import type { HandlerTable } from '../core/dispatcher.ts';
import { apiKeys } from './api-keys.ts';
import { readSettings, saveSettings } from './store.ts';
import { webhooks } from './webhooks.ts';

export const settingsHandlers: HandlerTable[] = [{ getSettings: readSettings, saveSettings }, apiKeys, webhooks];
