import { expect, test } from 'vitest';
import { type AttentionClaim, type AttentionRecords, buildAttention } from './attention.ts';

const TODAY = '2026-01-22';
const projects = [
  { id: 1, name: 'Mill', province: 'BC', status: 'Active' },
  { id: 2, name: '', province: 'ON', status: 'on hold' },
];
const attention = (records: AttentionRecords) => buildAttention(TODAY, { projects, ...records });
const claim = (fields: Partial<AttentionClaim>): AttentionClaim => ({
  project_id: 1,
  claim_number: 4,
  status: 'submitted',
  net_amount: 100,
  ...fields,
});

test.each<[string, Partial<AttentionClaim>, days?: number, due?: string]>([
  ['due in a week', { due_date: '2026-01-29' }, 7],
  ['due in eight days', { due_date: '2026-01-30' }],
  ['due today', { due_date: '2026-01-22T08:00:00' }, 0, '2026-01-22'],
  ['due yesterday', { due_date: '2026-01-21' }, -1],
  ['without terms on a project without prompt payment', { invoice_date: '2025-12-20', terms_days: 0 }, -3, '2026-01-19'],
  ['under prompt payment law, whatever its terms', { project_id: 2, invoice_date: '2026-01-01', terms_days: 45 }, 7, '2026-01-29'],
  ['without any date', {}],
  ['a draft', { due_date: '2026-01-01', status: null }],
  ['received in full', { due_date: '2026-01-01', settled: 100 }],
  ['paid, though its status lags behind', { due_date: '2026-01-01', paid_date: '2026-01-05' }],
  ['owed again after its receipt was deleted', { due_date: '2026-01-21', paid_date: '2026-01-05', status: 'approved' }, -1],
  ['sent by a subcontractor', { due_date: '2026-01-01', role: 'Incoming' }],
  ['of a project outside the portfolio', { due_date: '2026-01-01', project_id: 3 }],
])('a claim %s', (_name, fields, days, due = fields.due_date as string) => {
  const { ownerOverdue, ownerDueSoon } = attention({ claims: [claim(fields)] });
  const item = { project_id: fields.project_id ?? 1, project: fields.project_id ? 'Project 2' : 'Mill', claim: 4, amount: 100, due, days };
  expect(ownerOverdue).toEqual(days !== undefined && days < 0 ? [item] : []);
  expect(ownerDueSoon).toEqual(days !== undefined && days >= 0 ? [item] : []);
});

test('what was received on a claim is no longer owed, and the oldest debt comes first', () => {
  const claims = [claim({ due_date: '2026-01-20' }), claim({ due_date: '2025-11-30', net_amount: 900.1, settled: 300 })];
  expect(attention({ claims }).ownerOverdue.map(one => [one.days, one.amount])).toEqual([
    [-53, 600.1],
    [-2, 100],
  ]);
});

test('open liens are listed from a month before they expire until they are closed', () => {
  const lien = (expiry_date: string | null, status = 'Active', resolved_date: string | null = null) => ({
    project_id: 1,
    claimant: expiry_date,
    amount: 5,
    expiry_date,
    status,
    resolved_date,
  });
  const liens = [lien('2026-02-21'), lien('2026-02-22'), lien('2026-01-12'), lien('2026-01-13', 'Released'), lien(null)];
  liens.push(lien('2026-01-14', 'Active', '2026-01-15'), lien('2026-01-14', 'expired'));
  expect(attention({ liens }).liensExpiring.map(one => [one.claimant, one.days])).toEqual([
    ['2026-01-12', -10],
    ['2026-02-21', 30],
  ]);
});

test('holdback may be released from the day after the lien period', () => {
  const release = (lien_expiry_date: string, status: string | null = null, release_date: string | null = null) => ({
    project_id: 1,
    holdback_amount: 10,
    lien_expiry_date,
    release_date,
    status,
  });
  const holdbackReleases = [
    release('2026-01-21'),
    release(TODAY),
    release('2026-01-01', 'released'),
    release('2026-01-01', null, '2026-01-02'),
  ];
  expect(attention({ holdbackReleases }).holdbackReady).toEqual([{ project_id: 1, project: 'Mill', amount: 10, eligibleSince: TODAY }]);
});

test('an approved change is unbilled until a claim covers its day', () => {
  const change = (co_number: string, approved_date: string | null, total: number, co_value = 0, type = 'Addition', project_id = 1) => ({
    project_id,
    co_number,
    type,
    status: 'Approved',
    approved_date,
    total,
    co_value,
  });
  const { unbilledCOs } = attention({
    claims: [claim({ period_end: '2025-12-31', status: 'paid' }), claim({ period_end: '2026-01-31', status: 'draft' })],
    changeOrders: [
      change('billed', '2025-12-31', 10),
      change('next day', '2026-01-01', 0, 5000),
      change('credit', '2026-01-02', 0, 300, 'Deduction'),
      change('nothing', '2026-01-02', 0),
      change('never billed', '2020-01-01', 7, 0, 'Addition', 2),
    ],
  });
  expect(unbilledCOs.map(one => [one.co, one.amount])).toEqual([
    ['next day', 5000],
    ['credit', -300],
    ['never billed', 7],
  ]);
});

test.each([
  ['35 days ago', '2025-12-18', undefined],
  ['36 days ago', '2025-12-17', 36],
  ['never', null, null],
])('money came in and the bank was reconciled %s', (_name, statement_date, days) => {
  const bankRecs = [
    { project_id: 1, statement_date, status: 'completed' },
    { project_id: 1, statement_date: TODAY, status: 'draft' },
  ];
  const claims = [claim({ status: 'Paid' }), claim({ status: 'Paid', project_id: 2 })];
  expect(attention({ claims, bankRecs }).bankRecOverdue).toEqual(
    days === undefined ? [] : [{ project_id: 1, project: 'Mill', lastReconciled: statement_date, days }],
  );
});
