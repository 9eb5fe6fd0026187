import { expect, it } from 'vitest';
import { fileReason } from './errors.ts';

it.each([
  [Object.assign(new Error('disk I/O error'), { code: 'SQLITE_IOERR_WRITE' }), 'its disk or network drive does not answer'],
  // Of a backup that would begin after the closing program has waited long enough. Its code is a number.
  [new DOMException('This operation was aborted', 'AbortError'), 'This operation was aborted'],
])('says why %s', (error, reason) => expect(fileReason(error)).toBe(reason));
