import { expect, test } from 'vitest';
import { addDaysIso } from '../../../rules/values/dates.ts';
import { type Briefed, buildBriefingItems } from './briefing.ts';

const TODAY = '2026-01-22';
const inDays = (days: number) => addDaysIso(TODAY, days);
const told = (given: Partial<Briefed>) =>
  buildBriefingItems({ atRiskCount: 0, bids: [], projects: [], ...given }, TODAY).map(row => [row.id, row.severity, row.title, row.body]);

const project = (name: string, start: number | null, end: number | null, more: Partial<Briefed['projects'][number]> = {}) => ({
  id: 7,
  name,
  client: 'Ann',
  client_name: null,
  status: 'Active',
  is_demo: 0,
  start_date: start === null ? null : inDays(start),
  end_date: end === null ? null : inDays(end),
  ...more,
});

test('alerts on unfinished projects starting today or within a week, and on those ending soon or overdue', () => {
  const projects = [
    project('Mill', 8, 4),
    project('Depot', 3, 0, { status: 'planning' }),
    project('School', 0, -3),
    project('Clinic', 5, -9),
    project('Closed', 0, 0, { status: 'completed' }),
    project('Dropped', 1, 1, { status: 'Cancelled' }),
    project('Gone', 0, 0, { status: 'Archived' }),
    project('Template', 0, 0, { is_demo: 1 }),
  ];
  expect(told({ projects })).toEqual([
    ['proj-start-today-7', 'warn', 'Project starts today', 'School · Ann'],
    ['proj-starting-week', 'info', '2 projects starting this week', 'Soonest: Depot in 3d'],
    ['proj-finishing-soon', 'warn', '2 projects due to complete soon', 'Soonest: Depot — today'],
    ['proj-overdue-finish', 'critical', '2 projects past target completion', 'Clinic — 9d overdue'],
  ]);
  expect(told({ projects: projects.slice(0, 1) })).toEqual([
    ['proj-finishing-soon', 'info', '1 project due to complete soon', 'Soonest: Mill — 4d left'],
  ]);
});

test('alerts on bids that are overdue, due today or due within a week', () => {
  const bids = [-2, 0, 1, 7, 8].map((days, at) => ({ id: at + 1, project_name: `Bid ${at + 1}`, bid_due_date: inDays(days) }));
  expect(told({ bids })).toEqual([
    ['bid-today-2', 'critical', 'Bid due today', 'Bid 2'],
    ['bids-overdue', 'critical', '1 overdue bid', 'Bid 1'],
    ['bids-this-week', 'warn', '2 bids due this week', 'Bid 3 (1d) · Bid 4 (7d)'],
  ]);
});

test('money, approvals and expiring documents follow in a fixed order', () => {
  const of = { project_id: 1, project: 'Mill' };
  const paper = (project_name: string | null, days: number, total = 1) => ({ project_name, expiry_date: inDays(days), total }) as never;
  const summary: Briefed['summary'] = {
    overdueAP: 1,
    openRFIs: 2,
    openCOs: 1,
    holdbackOutstanding: 850.4,
    expiringBonds: [paper(null, 15, 2), paper('Mill', 20, 2), paper('School', -1, 2), paper('Mill', -9, 2)],
    expiringPermits: [paper('Mill', 14)],
    expiringVendorIns: [{ id: 1, company_name: 'Acme', insurance_expiry: 'soon', total: 45 }],
    attention: {
      ownerOverdue: [
        { ...of, claim: 4, amount: 1_900_000, due: '', days: -12 },
        { ...of, claim: 5, amount: 600_000, due: '', days: -1 },
      ],
      liensExpiring: [{ ...of, claimant: null, amount: 1, expiry: '', days: -3 }],
      holdbackReady: [{ ...of, amount: 12_499, eligibleSince: '' }],
      ownerDueSoon: [{ ...of, claim: null, amount: 999, due: '', days: 0 }],
      unbilledCOs: [{ ...of, co: 'CO-7', amount: -5000, approved: '' }],
      bankRecOverdue: [{ ...of, lastReconciled: null, days: null }],
    },
  };
  expect(told({ summary, atRiskCount: 3 })).toEqual([
    ['ap-overdue', 'critical', '1 overdue AP invoice', 'Past payment terms — review and pay or reach out to vendor'],
    [
      'owner-overdue',
      'critical',
      '$2.5M overdue from owners · 2 claims',
      'Mill claim #4 — 12d past due. Consider a payment reminder or notice.',
    ],
    ['liens-expiring', 'critical', '1 lien expiring within 30 days', 'Lien on Mill — 3d past expiry, still open'],
    ['holdback-ready', 'warn', '$12K holdback ready to release', 'Lien period ended on 1 release — Mill. Confirm no liens, then release.'],
    ['owner-due-soon', 'info', '$999 due from owners this week', 'Mill claim #— — due today'],
    [
      'unbilled-cos',
      'warn',
      '$-5000 in approved change orders not yet billed',
      '1 CO approved since the last progress claim — CO-7 (Mill)',
    ],
    ['bank-rec-overdue', 'info', 'Bank reconciliation due on 1 project', 'Mill — never reconciled'],
    ['rfis-open', 'info', '2 open RFIs', 'Awaiting response from architect / engineer'],
    ['cos-open', 'warn', '1 change order pending', 'Approval required before work proceeds'],
    ['projects-at-risk', 'warn', '3 projects at risk', 'Schedule, budget, or compliance flag — check performance dashboard'],
    ['bonds-expired', 'critical', '2 insurance bonds expired', 'Latest: School — 1d ago'],
    ['bonds-expiring', 'warn', '2 insurance bonds expiring soon', 'Soonest: bond — 15d remaining'],
    ['permits-expiring', 'critical', '1 permit expiring soon', 'Soonest: Mill — 14d remaining'],
    ['vendor-ins-expiring', 'warn', '45 vendor insurance certs expiring soon', 'Soonest: Acme'],
    ['holdback-outstanding', 'info', '$850 holdback outstanding', 'Review release eligibility when milestones are achieved'],
  ]);
});
