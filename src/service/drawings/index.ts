import type { HandlerTable } from '../core/dispatcher.ts';
import { markups } from './markups.ts';
import { sets } from './sets.ts';
import { upload } from './upload.ts';

export const drawingsHandlers: HandlerTable[] = [{ drawings: { ...sets, ...upload, ...markups } }];
