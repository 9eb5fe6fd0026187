import { expect, it } from 'vitest';
import { outcomeOf } from './outcome.ts';

it.each([
  ['an envelope', { success: true, data: [1] }, { ok: true, value: [1] }],
  ['an envelope without a value', { success: true }, { ok: true, value: undefined }],
  ['a refusal', { success: false, error: 'The books are closed' }, { ok: false, error: 'The books are closed' }],
  [
    'a refusal to change a record that another window has deleted',
    { success: false, error: 'upsert: contacts row 2 not found' },
    { ok: false, error: 'This record or its project has been deleted meanwhile' },
  ],
  [
    'a refusal to add to a project that another window has deleted',
    { success: false, error: 'project 4 not found' },
    { ok: false, error: 'This record or its project has been deleted meanwhile' },
  ],
  ['a refusal without a text', { success: false }, { ok: false, error: '' }],
  ['a refusal inside a successful envelope', { success: true, data: { ok: false, error: 'LIVE_LOCK' } }, { ok: false, error: 'LIVE_LOCK' }],
  ['a closed chooser that says so', { ok: false, reason: 'cancelled' }, { ok: false }],
  ['a closed chooser of another kind', { success: false, error: 'Cancelled' }, { ok: false }],
  ['a closed dialog that gives no path', { success: true, data: null }, { ok: true, value: null }],
  ['a declined question', { ok: false }, { ok: false }],
  ['a record with ok', { ok: true, path: '/a.pdf' }, { ok: true, value: { ok: true, path: '/a.pdf' } }],
  ['a record that stands beside its success', { success: true, name: 'Depot' }, { ok: true, value: { success: true, name: 'Depot' } }],
  ['a bare value', 0, { ok: true, value: 0 }],
])('reads %s', (_name, answer, outcome) => expect(outcomeOf(answer)).toEqual(outcome));
