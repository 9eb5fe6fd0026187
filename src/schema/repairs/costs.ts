import type Database from 'better-sqlite3';

/** Costs of the direct kinds are actual costs from the day they are entered. The inner select reads an index only, not every cost. */
export function approveDirectCosts(database: Database.Database): void {
  const { changes } = database
    .prepare(
      `update cost_entries set status = 'approved'
       where id in (select id from cost_entries where status is null or lower(status) in ('pending', 'draft'))
         and (category is null or lower(category) in ('direct', 'material', 'labour', 'labor', 'equipment', 'other', ''))`,
    )
    .run();
  if (changes > 0) console.info(`[migrate] cost_entries: ${changes} direct entries promoted to 'approved' for AC inclusion`);
}
