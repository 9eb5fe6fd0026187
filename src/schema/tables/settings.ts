import { integer, now, real, table, text } from '../columns.ts';

export const settings = {
  app_settings: table(
    {
      key: text().key(),
      value: text(),
      updated_at: text(now),
    },
    { closed: true },
  ),
  tax_configs: table(
    {
      province: text().key(),
      hst_rate: real(0),
      gst_rate: real(0),
      pst_rate: real(0),
      qst_rate: real(0),
      rst_rate: real(0),
      notes: text(),
    },
    { closed: true },
  ),
  api_keys: table(
    {
      label: text().required(),
      key_hash: text().required(),
      scopes: text(),
      last_used: text(),
      created_at: text(now),
      revoked: integer(0),
    },
    { closed: true },
  ),
  webhook_subscriptions: table({
    label: text().required(),
    url: text().required(),
    events: text(),
    secret: text(),
    active: integer(1),
    last_fired: text(),
    created_at: text(now),
  }),
};
