/** SQLite found the file itself to be broken, or to be no database at all, or the disk no longer gives back what it holds. */
export const isDamage = (error: unknown): boolean =>
  /^SQLITE_(CORRUPT|NOTADB|IOERR_(READ|SHORT_READ|CORRUPTFS))/.test((error as { code?: string }).code ?? '');
