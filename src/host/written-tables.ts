/** Long enough for a row of saves to be told as one, too short to be waited for. */
const BATCH_MS = 80;

/** The first write is told at once; those that follow closely are told together, so that screens do not read again for each. */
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
