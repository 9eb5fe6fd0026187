/** Long enough to batch consecutive saves, too short to be noticed. */
const BATCH_MS = 80;

/**
 * Throttles change notices: the first write is reported at once and those that follow closely are batched, so that screens do not
 * refetch for each.
 */
export function batchChanges(listener: (tables: string[]) => void): (tables: string[]) => void {
  let waiting: string[][] | undefined;
  const begin = (tables: string[]) => {
    listener(tables);
    waiting = [];
    setTimeout(end, BATCH_MS).unref();
  };
  const end = () => {
    const writes = waiting!;
    waiting = undefined;
    if (writes.length > 0) begin([...new Set(writes.flat())]);
  };
  return tables => (waiting ? void waiting.push(tables) : begin(tables));
}
