import type { HandlerTable } from '../core/dispatcher.ts';
import { lienWaivers } from './lien-waivers.ts';
import { holdbackReleases } from './releases.ts';

export const holdbackHandlers: HandlerTable[] = [holdbackReleases, lienWaivers];
