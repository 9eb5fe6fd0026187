import type { HandlerTable } from '../core/dispatcher.ts';
import { emailCampaigns } from './campaigns.ts';
import { gmailService } from './gmail/index.ts';
import { mailbox } from './imap.ts';
import { scheduledReport } from './scheduled-report.ts';
import { emailSending } from './send.ts';
import { smtpCheck } from './smtp-check.ts';

export const mailHandlers: HandlerTable[] = [
  emailCampaigns,
  emailSending,
  smtpCheck,
  scheduledReport,
  { imap: mailbox, gmail: gmailService },
];
