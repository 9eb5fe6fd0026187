import type { Handlers } from '../../contract/operation.ts';
import type { projects, SearchHit } from '../../contract/projects.ts';
import { searchable } from '../../rules/values/values.ts';
import { rows } from '../core/database.ts';

const MAX_HITS_PER_KIND = 5;

const LOOKUPS = [
  `select 'Project' as type, name as title, client as subtitle, id, 'project-setup' as module from projects
   where searchable(name) like @pattern or searchable(client) like @pattern or searchable(location) like @pattern`,
  `select 'RFI' as type, case when rfi_number like 'RFI-%' then '' else 'RFI-' end || coalesce(rfi_number, '') || ': ' || coalesce(subject, '') as title, id, project_id as projectId, 'submissions' as module
   from rfis where searchable(subject) like @pattern`,
  `select 'Vendor' as type, name as title, type as subtitle, id, 'vendors' as module from vendors where searchable(name) like @pattern`,
];

export const search: Handlers<typeof projects, 'globalSearch'> = {
  /** SQL LIKE wildcards in the query are allowed. */
  globalSearch(query) {
    if (typeof query !== 'string' || query.length < 2) return [];
    return LOOKUPS.flatMap(lookup =>
      rows<SearchHit>(`${lookup} order by id limit ${MAX_HITS_PER_KIND}`, { pattern: `%${searchable(query)}%` }),
    );
  },
};
