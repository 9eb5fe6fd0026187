import type { HandlerTable } from '../core/dispatcher.ts';
import { emailCampaigns } from './campaigns.ts';
import { scheduledReport } from './scheduled-report.ts';
import { emailSending } from './send.ts';
import { smtpCheck } from './smtp-check.ts';

export const mailHandlers: HandlerTable[] = [emailCampaigns, emailSending, smtpCheck, scheduledReport];
