import type { mail } from '../../contract/mail.ts';
import type { Handlers } from '../../contract/operation.ts';
import { rows } from '../core/database.ts';
import { upsert } from '../core/writer.ts';

export const emailCampaigns: Handlers<typeof mail, 'saveEmailCampaign' | 'dueEmailCampaigns'> = {
  saveEmailCampaign(campaign) {
    const { recipients } = campaign;
    return upsert(
      'email_campaigns',
      Array.isArray(recipients) ? { ...campaign, recipients: JSON.stringify(recipients) } : campaign,
      campaign.id,
    );
  },
  /** The caller sends them. */
  dueEmailCampaigns: () =>
    rows(`select * from email_campaigns where status = 'scheduled' and send_date <> '' and send_date <= ?`, new Date().toISOString()),
};
