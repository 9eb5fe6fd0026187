import type { Row } from '../../schema/tables.ts';
import { assertDeleteOpen, assertPeriodOpen } from '../core/books-lock.ts';
import { run } from '../core/database.ts';
import { upsert } from '../core/writer.ts';
import { withDivision } from './divisions.ts';

type CostEntry = Partial<Row<'cost_entries'>> & { project_id: number };

/**
 * A record that charges a project keeps the id of the cost entry that it posted. Every save replaces that entry, so that the project
 * is charged once. If the old or the new entry is in a closed period, the save is refused before anything is written.
 */
export function replacePostedCosts(posted: (number | null | undefined)[], entry?: CostEntry): number | null {
  const old = posted.filter(id => id);
  for (const id of old) assertDeleteOpen('cost_entries', id);
  if (entry) assertPeriodOpen('cost_entries', entry);
  for (const id of old) run('delete from cost_entries where id = ?', id);
  return entry ? upsert('cost_entries', withDivision(entry)).id : null;
}
