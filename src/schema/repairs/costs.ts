import type Database from 'better-sqlite3';

/**
 * Direct costs are actual costs from the day they are entered, so undecided ones become approved. The inner select uses a covering
 * index instead of a table scan.
 */
export const approveDirectCosts =
  (undecided: string) =>
  (database: Database.Database): void => {
    const { changes } = database
      .prepare(
        `update cost_entries set status = 'approved'
         where id in (select id from cost_entries where ${undecided})
           and (category is null or lower(category) in ('direct', 'material', 'labour', 'labor', 'equipment', 'other', ''))`,
      )
      .run();
    if (changes > 0) console.info(`[migrate] cost_entries: ${changes} direct entries promoted to 'approved' for AC inclusion`);
  };
