import { expect, it } from 'vitest';
import { dueLabel, hoursAtService, isOverdueMaintenance, maintenanceRow, needsService } from './rules.ts';

const today = new Date(2026, 3, 9, 23, 30);

it.each([
  ['2026-04-08', 'OVERDUE 2026-04-08', true],
  ['2026-04-09', '0d — 2026-04-09', true],
  ['2026-05-09', '30d — 2026-05-09', true],
  ['2026-05-10', '2026-05-10', false],
  ['', '—', false],
])('a certificate that expires on "%s"', (date, text, alert) => {
  expect([dueLabel(date, today).text, needsService({ certification_expiry: date }, today)]).toEqual([text, alert]);
});

it('maintenance that is done is never overdue, and keeps its hours as completed ones', () => {
  const planned = { scheduled_date: '2026-04-08', scheduled_hours: 1250 };
  const done = maintenanceRow({ ...planned, completed_date: '2026-04-09' });
  expect(done).toMatchObject({ scheduled_hours: null, completed_hours: 1250 });
  expect([maintenanceRow(planned), done].map(entry => [isOverdueMaintenance(entry, today), hoursAtService(entry)])).toEqual([
    [true, 1250],
    [false, 1250],
  ]);
});
