import type Database from 'better-sqlite3';
import { projectTables } from '../tables.ts';

/** Orphaned rows are logged, not deleted: a bug that loses projects must not also destroy the company's books. */
export function reportOrphans(database: Database.Database): void {
  try {
    const counts = projectTables.map(
      table =>
        `select '${table}=' || count(*) from ${table} where project_id is not null and project_id not in (select id from projects) having count(*) > 0`,
    );
    const orphans = database.prepare(counts.join(' union all ')).pluck().all();
    if (orphans.length === 0) return;
    const projects = database.prepare('select count(*) from projects').pluck().get();
    console.warn(`[orphan-report] projects=${projects}; rows referencing missing projects (kept, not deleted): ${orphans.join(', ')}`);
  } catch (error) {
    console.warn(`[orphan-report] skipped: ${(error as Error).message}`);
  }
}
