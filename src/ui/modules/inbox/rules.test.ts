import { expect, it } from 'vitest';
import { composeReply, formatMessageDate } from './rules.ts';

it.each([
  ['Bob <bob@x> via list <list@y>', 'Re: Plans', 'list@y', 'Re: Plans'],
  ['bob@x', 'RE: Two\nlines', 'bob@x', 'Re: RE: Two lines'],
])('replies to %s', (from, subject, to, replySubject) => {
  expect(composeReply({ from, subject, date: null, text: 'a\nb' }, 'Yes')).toEqual({
    to,
    subject: replySubject,
    text: `Yes\n\n---\nOn ?, ${from} wrote:\n\n> a\n> b`,
  });
});

it.each([
  ['2026-03-10T09:05', /^9:05/],
  ['2026-03-09T23:59', /^Mar 9$/],
  ['2025-03-10T09:05', /^Mar 10 2025$/],
])('writes the date %s', (date, written) => expect(formatMessageDate(date, new Date(2026, 2, 10, 15))).toMatch(written));
