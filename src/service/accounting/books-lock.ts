import type { accounting } from '../../contract/accounting.ts';
import type { Handlers } from '../../contract/operation.ts';
import { booksLockedThrough } from '../core/books-lock.ts';
import { setSetting } from '../settings/store.ts';

export const booksLock: Handlers<typeof accounting> = {
  getBooksLock: () => ({ lockedThrough: booksLockedThrough() }),

  /** An empty date reopens the books. */
  setBooksLock(date) {
    const lockedThrough = String(date ?? '').slice(0, 10);
    if (lockedThrough && !/^\d{4}-\d\d-\d\d$/.test(lockedThrough)) throw new Error('Lock date must be YYYY-MM-DD');
    setSetting('books_locked_through', lockedThrough);
    return { lockedThrough };
  },
};
