import type Database from 'better-sqlite3';
import { libraryScopes } from '../../data/estimating/library-scopes.ts';

/** Sorts rates that have no scope yet, or only that of their category, into the scopes of these categories. */
export function sortLibrary(database: Database.Database, categories: string[]): void {
  const sort = database.prepare(
    `update component_library set scope = @scope
     where category = @category collate nocase and name like @beginning || '%' and coalesce(scope, '') in ('', @category)`,
  );
  for (const category of categories) {
    for (const [scope, beginnings] of Object.entries(libraryScopes[category]!)) {
      for (const beginning of beginnings) sort.run({ scope, category, beginning });
    }
  }
}
