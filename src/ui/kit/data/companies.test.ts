import { expect, it } from 'vitest';
import { companyFiller, knownCompanies } from './companies.ts';
import { matchOptions, mergeCustomOptions } from './match.ts';

it('makes one company of all records of its name, the vendor list first', () => {
  const companies = knownCompanies({
    vendors: [{ id: 7, name: 'Northline Glass', email: 'office@northline.example' }],
    subcontractors: [{ company_name: '', vendor_name: 'Beaver Steel', trade: 'Steel' }],
    contacts: [
      { company: 'NORTHLINE GLASS ', mobile: '416-555-0100', email: 'dana@northline.example', first_name: 'Dana' },
      { company: '' },
    ],
  });
  expect(companies.map(company => company.name)).toEqual(['Beaver Steel', 'Northline Glass']);
  expect(companies[1]).toMatchObject({
    vendor_id: 7,
    source: 'Vendor List',
    phone: '416-555-0100',
    email: 'office@northline.example',
    contact_name: 'Dana',
  });
});

it('fills empty fields from the company that was picked, and anew when another one is picked', () => {
  const [steel, glass] = knownCompanies({
    vendors: [
      { name: 'Beaver Steel', trades: 'Steel' },
      { name: 'Northline Glass', email: 'office@northline.example' },
    ],
  });
  const fill = companyFiller({ vendor: 'name', scope: 'trade', trade: 'trade', email: 'email' });
  const slip = fill({ vendor: '  ', scope: 'Steel', trade: '', email: undefined }, steel!);
  expect(slip).toMatchObject({ vendor: 'Beaver Steel', trade: 'Steel' });
  // The scope was typed before.
  expect(fill(slip, glass!)).toEqual({ vendor: 'Northline Glass', scope: 'Steel', trade: '', email: 'office@northline.example' });
});

it.each([
  ['Plumbing, hvac', 'HVAC'],
  ['Plumbing, Sprinklers', 'Plumbing'],
  ['Doors, frames', 'Doors, Frames'],
  [null, ''],
])('a company of the trades %s works in the scope %s', (trades, scope) => {
  const budget = ['HVAC', 'Doors, Frames', null].map(scope => ({ scope }));
  expect(knownCompanies({ vendors: [{ id: 1, name: 'Northline', trades }], budget })).toMatchObject([{ scope }]);
});

it('offers the best match first', () => {
  const trades = ['Fire Protection / Sprinklers', 'Sprinkler Fitter', 'HVAC'];
  expect(matchOptions(trades, ' SPR')).toEqual(['Sprinkler Fitter', 'Fire Protection / Sprinklers']);
  expect(matchOptions(trades, 'vac')).toEqual(['HVAC']);
  expect(matchOptions(trades, 'xyz')).toEqual([]);
});

it('adds to a list what it does not hold yet', () =>
  expect(mergeCustomOptions(['Electrical', 'HVAC'], [' hvac', 'Zinc', '', 'Abatement', 'zinc', null])).toEqual([
    'Electrical',
    'HVAC',
    'Abatement',
    'Zinc',
  ]));
