import { existsSync, renameSync } from 'node:fs';
import { sep } from 'node:path';
import type { Project } from '../../contract/projects.ts';
import { belongingTables, filePathsOf } from '../../schema/belonging.ts';
import { inTransaction, rows, run } from '../core/database.ts';
import { errorText } from '../core/errors.ts';
import { columns } from '../core/writer.ts';
import { projectFolder } from '../files/project-folder.ts';

/**
 * If the folder cannot be moved, it and all stored paths stay as they are. The project is still renamed. Otherwise returns what moves it
 * back: call that when the caller's transaction fails, since the paths are then stored as they were.
 */
export function moveProjectFolder(before: Project, after: Project): (() => void) | undefined {
  const from = projectFolder(before);
  const to = projectFolder(after);
  try {
    if (!existsSync(from) || existsSync(to)) return undefined;
    // Projects of one name share a folder, which stays while another one needs it.
    if (rows<Pick<Project, 'id' | 'name'>>('select id, name from projects').some(other => projectFolder(other) === from)) return undefined;
    inTransaction(() => {
      for (const table of belongingTables) {
        const known = columns(table);
        // Rows of a project that once had the same name may also point into the folder.
        for (const column of filePathsOf(table).filter(name => known.has(name))) {
          run(
            `update ${table} set ${column} = @to || substr(${column}, length(@from) + 1) where substr(${column}, 1, length(@from)) = @from`,
            {
              from: from + sep,
              to: to + sep,
            },
          );
        }
      }
      renameSync(from, to);
    });
    return () => renameSync(to, from);
  } catch (error) {
    console.error(`project folder rename failed: ${errorText(error)}`);
    return undefined;
  }
}
