import type { cost } from '../../contract/cost.ts';
import type { Handlers, Id } from '../../contract/operation.ts';
import { database, rows, value, versionOfOthers } from '../core/database.ts';

/** A temporary table, so it is not stored in the database file. Triggers see every write of this connection and roll back with it. */
const CHANGE_LOG = `
  create temp table if not exists cost_entry_log (position integer primary key, entry_id integer);
  create temp trigger if not exists log_added_cost after insert on main.cost_entries
    begin insert into cost_entry_log (entry_id) values (new.id); end;
  create temp trigger if not exists log_changed_cost after update on main.cost_entries
    begin insert into cost_entry_log (entry_id) values (new.id); end;
  create temp trigger if not exists log_deleted_cost after delete on main.cost_entries
    begin insert into cost_entry_log (entry_id) values (old.id); end;`;

/** Beyond this many changes, reading the whole list is as quick. */
const MOST_CHANGES = 1000;

const logged = new WeakSet<object>();

/** The log's id. It changes when the log may be incomplete: on a new connection, and after any write by another computer. */
function currentLog(): string {
  if (!logged.has(database())) logged.add(database().exec(CHANGE_LOG));
  return versionOfOthers();
}

export const costEntryChanges: Handlers<typeof cost> = {
  getCostEntryChanges(project, since) {
    const version = { log: currentLog(), position: value<number>('select coalesce(max(position), 0) from cost_entry_log')! };
    if (since?.log !== version.log || version.position - since.position > MOST_CHANGES) return { version };
    const changed = 'select entry_id from cost_entry_log where position > ?';
    return {
      version,
      changes: {
        ids: rows<{ entry_id: Id }>(changed, since.position).map(({ entry_id }) => entry_id),
        // The plus sign keeps SQLite from walking all entries of the project by their index.
        entries: rows(`select * from cost_entries where id in (${changed}) and +project_id = ?`, since.position, project),
      },
    };
  },
};
