import type { HandlerTable } from '../core/dispatcher.ts';
import { emailCampaigns } from './campaigns.ts';

export const mailHandlers: HandlerTable[] = [emailCampaigns];
