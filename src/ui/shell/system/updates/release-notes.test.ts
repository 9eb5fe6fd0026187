import { expect, it } from 'vitest';
import { formatDownloadSize, formatReleaseDate, formatTransferSpeed, normalizeReleaseNotes } from './release-notes.ts';

const DEFAULT = 'Performance improvements and faster load times';

it.each([
  [null, DEFAULT, 4],
  ['Release 1.2.0', DEFAULT, 4],
  [[{ note: 'Faster estimates' }, null, 'Fix'], 'Faster estimates', 1],
  [Array.from({ length: 12 }, (_, index) => `Change ${index}`).join('<br>'), 'Change 0', 8],
])('makes lines of the notes %j', (notes, first, count) => {
  const lines = normalizeReleaseNotes(notes);
  expect([lines[0], lines.length]).toEqual([first, count]);
});

it('writes speeds, sizes and the day of the release', () => {
  expect([0, 1023, 1536, 3 * 1024 ** 2].map(formatTransferSpeed)).toEqual(['', '1023 B/s', '1.5 KB/s', '3.0 MB/s']);
  expect([null, 512_000, 49_283_072].map(formatDownloadSize)).toEqual(['', '500.0 KB', '47.0 MB']);
  expect(formatReleaseDate('2025-05-01')).toBe('May 1, 2025');
});
