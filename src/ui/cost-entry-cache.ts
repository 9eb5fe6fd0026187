import type { CostEntryChanges } from '../contract/cost.ts';
import type { Answer, Id } from '../contract/operation.ts';
import type { Row } from '../schema/tables.ts';

type Entry = Row<'cost_entries'>;
type Version = CostEntryChanges['version'];

interface Service {
  readAll(project: Id): Promise<Answer<Entry[]>>;
  readChanges(project: Id, since?: Version): Promise<Answer<CostEntryChanges>>;
}

/** The service's order. */
function newestFirst(a: Entry, b: Entry): number {
  const [first, second] = [a.entry_date ?? '', b.entry_date ?? ''];
  return first === second ? b.id - a.id : first < second ? 1 : -1;
}

/**
 * Reads all cost entries of a project. Those of the project read last are kept, and only what has changed since is asked
 * for: a large job has tens of thousands, which every saved cost would otherwise fetch again.
 */
export function cachedCostEntries({ readAll, readChanges }: Service): Service['readAll'] {
  let cache: { project: Id; version: Version; entries: Entry[] } | undefined;

  function keep(project: Id, version: Version, entries: Entry[]): Answer<Entry[]> {
    cache = { project, version, entries };
    // A copy, which the caller may sort.
    return { success: true, data: [...entries] };
  }

  async function readAnew(project: Id): Promise<Answer<Entry[]>> {
    const [before, all] = await Promise.all([readChanges(project), readAll(project)]);
    if (!before.success || !all.success) return all;
    // A write between two pages shifts the rows, so that one may be missing or there twice. Such a list is not kept.
    const after = await readChanges(project, before.data.version);
    return after.success && after.data.changes?.ids.length === 0 ? keep(project, after.data.version, all.data) : all;
  }

  return async project => {
    const cached = cache;
    if (!cached || cached.project !== project) return readAnew(project);
    const answer = await readChanges(project, cached.version);
    if (!answer.success) return answer;
    const { version, changes } = answer.data;
    if (!changes) return readAnew(project);
    const changed = new Set(changes.ids);
    return keep(project, version, [...cached.entries.filter(({ id }) => !changed.has(id)), ...changes.entries].sort(newestFirst));
  };
}
