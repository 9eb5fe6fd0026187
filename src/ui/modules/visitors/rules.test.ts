import { expect, it } from 'vitest';
import type { Row } from '../../../schema/tables.ts';
import { timeOnSite, visitorFigures } from './rules.ts';

const visit = (check_in: string | null, minutes?: number, company: string | null = null) =>
  ({
    check_in,
    check_out: minutes === undefined ? null : new Date(new Date(check_in!).getTime() + minutes * 60_000).toISOString(),
    company,
  }) as Row<'site_visitors'>;

it.each([
  [125, '2h 5m'],
  [0, '0h 0m'],
  [-5, '—'],
  [undefined, '—'],
])('%s minutes on site', (minutes, text) => expect(timeOnSite(visit('2026-04-09T08:00', minutes))).toBe(text));

it('counts who came today and who is still there, since whatever day', () => {
  const visits = [
    visit('2026-04-09T08:00', 30, 'Acme'),
    visit('2026-04-08T08:00', undefined, 'ACME'),
    visit(null),
    visit('2026-04-09T09:00', undefined, 'Acme'),
  ];
  expect(visitorFigures(visits, '2026-04-09').map(figure => figure.value)).toEqual([2, 2, 2, 4]);
});
