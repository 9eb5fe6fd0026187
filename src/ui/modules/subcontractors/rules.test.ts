import { expect, it } from 'vitest';
import type { CompanyRecord } from '../../kit/data/companies.ts';
import {
  contractTax,
  expiryBadge,
  expiryWarning,
  formerDetails,
  type Prequalification,
  prequalScore,
  statutoryHoldbackCheck,
  wsibCompliance,
} from './rules.ts';

const today = new Date(2026, 2, 1, 21);

it.each([
  ['2026-02-28', 'EXPIRED (2026-02-28)'],
  ['2026-03-01', 'Expires in 0d (2026-03-01)'],
  ['2026-03-31', 'Expires in 30d (2026-03-31)'],
  ['2026-04-01', '2026-04-01'],
  ['', 'No date'],
])('a document that expires on %s reads %s', (date, text) => expect(expiryBadge(date, today).text).toBe(text));

it('warns of the most urgent subcontractor, and counts a clearance that ends today as not compliant', () => {
  const soon = { company_name: 'Soon', wsib_expiry: '2026-03-01' };
  const lapsed = { company_name: 'Lapsed', wsib_expiry: '2026-09-01', insurance_expiry: '2026-02-01' };
  const undated = { company_name: 'Undated', wsib_expiry: 'pending' };
  expect(expiryWarning([undated], today)).toBeUndefined();
  expect(expiryWarning([soon, undated], today)).toMatchObject({ headline: '1 sub expiring within 30 days', wsib: ' · WSIB in 0d' });
  const inactive = { company_name: 'Gone', wsib_expiry: '2024-01-01', status: 'Inactive' };
  expect(expiryWarning([soon, lapsed, inactive], today)).toMatchObject({
    headline: '2 subs have EXPIRED WSIB or insurance',
    company: 'Lapsed',
  });
  expect(wsibCompliance([soon, lapsed, undated], today)).toBe(33);
});

it.each([
  ['ON', 0.05, true],
  ['ON', 0, false],
  ['MB', 0.075, false],
  ['YT', 0.075, true],
])('in %s a holdback of %s is flagged: %s', (province, holdback_rate, flagged) =>
  expect(statutoryHoldbackCheck({ holdback_rate }, province).belowMin).toBe(flagged),
);

const solid = {
  years_in_business: '5',
  csa_compliant: 1,
  safety_program: 1,
  wsib_clearance: 'E2',
  insurance_amount: '2000000',
  bonding_capacity: '$1,500,000',
};

it.each<[Prequalification, number]>([
  [{ emr_rate: '', bonding_capacity: null }, 0],
  [solid, 75],
  [{ ...solid, references_provided: 1, references_checked: 1, bank_reference: 1, emr_rate: '1.00' }, 100],
  [{ emr_rate: '0', insurance_amount: '$2,000,000' }, 20],
  [{ emr_rate: '1.01', years_in_business: '4.9', insurance_amount: '1999999' }, 0],
])('scores %j as %i', (answers, score) => expect(prequalScore(answers)).toBe(score));

it.each([
  ['QC', 16_096.5],
  ['TX', 14_875],
  ['OR', 14_000],
])('a subcontract of 14,000 in %s comes to %d with tax', (province, total) =>
  expect(contractTax({ contract_value: 14_000 }, province).total).toBe(total),
);

it('finds the details that a subcontract would keep from its former company, each with what is known of the new one', () => {
  const before = { vendor_id: 7, phone: '1', email: 'a@b.example', wsib_expiry: '2027-01-31', insurance_policy: 'CGL', notes: 'Ours' };
  const company = { phone: '2', wsib_expiry: '2027-01-31' } as CompanyRecord;
  expect(formerDetails(before, { email: 'new@c.example' }, company)).toEqual({ vendor_id: null, phone: '2', insurance_policy: null });
});
