/** Whether SQLite reports a corrupt file, a file that is not a database, or a disk read error. */
export const isDamage = (error: unknown): boolean =>
  /^SQLITE_(CORRUPT|NOTADB|IOERR_(READ|SHORT_READ|CORRUPTFS))/.test((error as { code?: string }).code ?? '');
