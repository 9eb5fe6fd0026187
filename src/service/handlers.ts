import type { HandlerTable } from './dispatcher.ts';
import { readSettings, saveSettings } from './settings.ts';

/** The functions behind all operations that are more than plain records, one line a subject. */
export const handlers: HandlerTable[] = [{ getSettings: readSettings, saveSettings }];
