import { toIsoDate } from '../../../rules/values/dates.ts';

const sum = (field: string) => ({ field, op: 'sum' });

/** Demonstration records for what lives in the interface store, by key. */
export function demoRecords(now: Date): Record<string, unknown> {
  const createdAt = now.toISOString();
  const reports = [
    {
      name: 'Job Cost — Drywall by Division',
      description: 'AC by division across all active drywall projects',
      entityType: 'cost_entries',
      filters: [{ field: 'category', op: 'eq', value: 'Labour' }],
      groupBy: 'division_id',
      aggregations: [sum('amount')],
      isFavourite: 1,
    },
    {
      name: 'CO impact summary',
      description: 'Approved change orders YTD with cost + schedule impact',
      entityType: 'change_orders',
      filters: [{ field: 'status', op: 'eq', value: 'approved' }],
      groupBy: 'project_id',
      aggregations: [sum('co_value'), sum('schedule_change_days')],
    },
    {
      name: 'AR aging — Receivables from GCs',
      description: 'Open progress claims by aging bucket per client',
      entityType: 'progress_claims',
      filters: [{ field: 'status', op: 'neq', value: 'paid' }],
      groupBy: 'client_name',
      aggregations: [sum('net_amount')],
      isFavourite: 1,
    },
  ];
  const workflows = [
    {
      name: 'Daily standup brief',
      trigger: 'time:08:00',
      actions: [
        { kind: 'summarize', source: 'daily_reports', period: '24h' },
        { kind: 'flag', source: 'risks', condition: 'risk_score >= 12' },
      ],
    },
    {
      name: 'CO impact alert',
      trigger: 'event:change_order_created',
      actions: [
        { kind: 'notify', channel: 'in_app', message: 'CO {{co_number}} created — value {{co_value}}' },
        { kind: 'recompute', target: 'budget' },
      ],
    },
    {
      name: 'Sub WSIB expiry watch',
      trigger: 'time:daily',
      actions: [
        { kind: 'check', source: 'subcontractors', condition: 'wsib_expiry < today + 30d' },
        { kind: 'notify', channel: 'banner', message: '{{count}} sub(s) with WSIB expiring within 30 days' },
      ],
    },
  ];
  return {
    'hbk.customReports': reports.map((report, index) => ({ id: `rep-${now.getTime()}-${index + 1}`, ...report, createdAt })),
    'hbk.aiWorkflows': workflows.map((workflow, index) => ({ id: `wf-${index + 1}`, ...workflow, enabled: true })),
    'hbk.insightsConfig': {
      alertThresholds: { cpiCritical: 0.85, spiCritical: 0.85, arDaysCritical: 60, wsibExpiryWarnDays: 30 },
      savedInsights: [
        { id: 'ins-1', name: 'Q2 portfolio CPI trend', kind: 'evm-trend', period: 'quarter', createdAt },
        { id: 'ins-2', name: 'Top 5 over-budget divisions', kind: 'over-budget', threshold: 1.05, createdAt },
      ],
    },
    'hbk.myDay': {
      tasks: [
        { id: 't1', text: 'Follow up on the change order for the added bulkheads', done: false, createdAt },
        { id: 't2', text: 'Ask the taping sub for a new WSIB clearance', done: false, createdAt },
        { id: 't3', text: 'Submit the progress claim for last month', done: true, createdAt },
      ],
      notes: 'Boarding finishes on level 2 this week; taping starts on Thursday.',
      lastReset: toIsoDate(now),
    },
  };
}
