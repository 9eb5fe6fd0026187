import { describe, expect, it } from 'vitest';
import type { Project } from '../../../contract/projects.ts';
import { blankProject, durationHint, filterProjects, moduleFor, regionRules, storeysHint, tradePreset } from './rules.ts';

const project = (fields: Partial<Project>) => fields as Project;
const today = new Date(2026, 2, 1);

it.each([
  ['QC', 'CA', 0.14975, 10, 'GST 5% + QST 9.975%'],
  ['MB', 'CA', 0.12, 7.5, 'GST 5% + RST 7%'],
  ['PE', 'CA', 0.15, 20, 'HST 15%'],
  ['CA', 'US', 0.0725, 5, 'Sales tax 7.25%'],
] as const)('a contract in %s (%s) starts with its taxes and holdback', (region, market, tax_rate, holdback_pct, label) => {
  const { preset, taxLabel } = regionRules(region, market);
  expect(preset).toEqual({ tax_rate, holdback_pct, holdback_rate: holdback_pct / 100 });
  expect(taxLabel).toBe(label);
});

it('starts a project where the company usually works', () => {
  expect(blankProject({}, today)).toMatchObject({ province: 'ON', tax_rate: 0.13, currency: 'CAD', start_date: '2026-03-01' });
  expect(blankProject({ default_province: 'BC' }, today)).toMatchObject({ province: 'BC', tax_rate: 0.12 });
  expect(blankProject({ market: 'US' }, today)).toMatchObject({ province: 'TX', tax_rate: 0.0625 });
  expect(blankProject({ market: 'US', default_state: 'CA' }, today)).toMatchObject({ province: 'CA', holdback_pct: 5 });
});

it('applies the rates of a known trade, and none for a custom trade', () => {
  expect(tradePreset('Roofing', 'Non-Union')).toMatchObject({ wsib_rate: 4.12 });
  expect(tradePreset('Roofing', 'Union').labour_rate).toBeGreaterThan(tradePreset('Roofing', '').labour_rate!);
  expect(tradePreset('Thatching', 'Union')).toEqual({});
});

describe('the list', () => {
  const projects = [
    project({ name: 'Tower', status: 'Active', province: 'ON', client: 'old name', client_name: 'Acme' }),
    project({ name: 'School', status: 'archived', health: 'at-risk' }),
    project({ name: 'Clinic', status: 'On Hold', health: 'at-risk' }),
  ];
  const all = { typed: '', status: '', health: '', archived: false };
  it.each([
    ['leaves archived projects out', {}, ['Tower', 'Clinic']],
    ['shows them on request', { archived: true }, ['Tower', 'School', 'Clinic']],
    ['knows older forms of a status', { status: 'active' }, ['Tower']],
    ['knows them in several words too', { status: 'on-hold' }, ['Clinic']],
    ['takes no health for on track', { health: 'on-track' }, ['Tower']],
    ['finds the client that documents name', { typed: ' ACME ' }, ['Tower']],
    ['searches status and province too', { typed: 'on' }, ['Tower', 'Clinic']],
  ])('%s', (_, filter, names) => {
    expect(filterProjects(projects, { ...all, ...filter }).map(one => one.name)).toEqual(names);
  });
  it('opens a project in the module for its status', () => {
    expect(['Tender', 'Active', 'completed', 'on-hold', null].map(status => moduleFor({ status }))).toEqual([
      'estimating',
      'cost-control',
      'closeout',
      'landing',
      'landing',
    ]);
  });
});

it.each([
  ['2026-01-01', '2026-03-31', '90 days · 12.9 wk · 3 mo'],
  ['2026-01-01', '2026-01-01', '1 day · 0.1 wk · 0 mo'],
  ['2026-01-02', '2026-01-01', 'Optional'],
  ['2026-01-01', '', 'Optional — fill when firmed up'],
])('from %s to %s: %s', (start, end, hint) => expect(durationHint(start, end)).toBe(hint));

it.each([
  [0, 'Not set'],
  [3, 'Low-Rise (3)'],
  [4, 'Mid-Rise (4)'],
  [9, 'High-Rise (9)'],
  [16, 'Super-High-Rise (16)'],
])('%d storeys: %s', (stories, hint) => expect(storeysHint(stories)).toContain(hint));
