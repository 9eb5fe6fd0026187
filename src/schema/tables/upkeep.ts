import { integer, now, table, text } from '../columns.ts';

export const upkeep = {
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
  ai_agent_runs: table({
    project_id: integer().references('projects', 'set null'),
    agent_type: text().required(),
    input_summary: text(),
    output: text(),
    applied: integer(0),
    run_at: text(now),
  }),
  schema_migrations: table(
    {
      id: text().key(),
      ran_at: text(now),
    },
    { closed: true },
  ),
};
