import { expect, it } from 'vitest';
import { coiFigures, coiRequestLink, expiryRowTint, expiryStatus } from './rules.ts';

// The clocks change between these dates.
const today = new Date(2026, 2, 1, 23);

it('cover is expiring from its last 29 days through its last day, and still counts as current then', () => {
  const dates = ['2026-02-28', '2026-03-01', '2026-03-30', '2026-03-31', 'soon'];
  expect(dates.map(date => expiryStatus(date, today).label)).toEqual(['Expired', 'Expiring', 'Expiring', 'Current', 'Unknown']);
  expect(
    coiFigures(
      dates.map(insurance_expiry => ({ insurance_expiry })),
      today,
    ).map(({ value }) => value),
  ).toEqual([5, 3, 0, 2]);
  expect(expiryRowTint(['2026-03-10', '2026-02-28'], today)).toBe('red');
});

it('asks for a certificate only at a usable address, which cannot add to the mail', () => {
  for (const email of ['a b@c.ca', 'a@b', 'a@b@c.ca', null]) expect(coiRequestLink({ email })).toBeUndefined();
  expect(coiRequestLink({ email: ' a?bcc=x@b.ca ' })).toMatch(
    /^mailto:a%3Fbcc%3Dx%40b\.ca\?subject=Updated%20.*&body=Dear%20Team%2C%0A%0A/,
  );
});
