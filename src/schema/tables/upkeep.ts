import { now, table, text } from '../columns.ts';

export const upkeep = {
  schema_migrations: table(
    {
      id: text().key(),
      ran_at: text(now),
    },
    { closed: true },
  ),
};
