/*
 * Declares the log of single e-mails and the campaigns sent to many recipients. A logged mail
 * counts as sent unless its status says otherwise, while a campaign starts as a draft with both
 * counters at 0. The log's project_id has no reference, yet it makes the log a project table.
 */
import { date, integer, now, table, text } from '../columns.ts';

export const mail = {
  email_log: table(
    {
      project_id: integer(),
      from_address: text(),
      to_addresses: text(),
      cc_addresses: text(),
      subject: text(),
      body: text(),
      sent_date: date(now),
      status: text('sent'),
      attachments: text(),
      module_ref: text(),
      record_id: integer(),
    },
    { closed: true },
  ),
  email_campaigns: table(
    {
      name: text(),
      subject: text(),
      body: text(),
      from_name: text(),
      recipients: text(),
      send_date: date(),
      status: text('draft'),
      sent_count: integer(0),
      failed_count: integer(0),
      sent_at: text(),
      created_at: text(now),
      updated_at: text(now),
    },
    {
      indexes: [
        { name: 'idx_email_campaigns_status', on: 'status' },
        { name: 'idx_email_campaigns_send_date', on: 'send_date' },
      ],
    },
  ),
};
