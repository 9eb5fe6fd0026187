import { expect, test } from 'vitest';
import type { Project } from '../../kit/index.ts';
import { activeBids, type Bid, decorativeSeries, type ListView, portfolioFigures, shownProjects } from './rules.ts';

const project = (fields: Partial<Project>) => ({ status: 'Active', is_demo: 0, contract_value: 0, ...fields }) as Project;
const projects = [
  project({ id: 10, name: 'Mill', client: 'Ann', contract_value: 500, health: 'critical', updated_at: '2026-01-03' }),
  project({ id: 9, name: 'école', client_name: 'Bea', contract_value: 900, health: null, status: 'planning', updated_at: '2026-01-02' }),
  project({ id: 8, name: 'Depot', location: 'Millbrook', contract_value: 900, health: 'at-risk', updated_at: '2026-01-01' }),
  project({ id: 7, name: 'Old', health: 'at-risk', status: 'archived', contract_value: 5000 }),
  project({ id: 6, name: 'Template', is_demo: 1, status: 'On Hold', contract_value: 70, health: 'on-track' }),
];

test('tiles count real projects; archived ones are neither at risk nor of value', () => {
  expect(portfolioFigures(projects)).toMatchObject({
    templates: 1,
    active: 2,
    atRisk: 2,
    riskyProject: 10,
    value: 2300,
    health: { onTrack: 1, atRisk: 2, delayed: 1 },
  });
});

test.each<[string, Partial<ListView>, number[]]>([
  ['the latest change first', {}, [10, 9, 8, 6]],
  ['ids as texts', { sortKey: 'id', sortDir: 'asc' }, [10, 6, 8, 9]],
  ['names as people sort them', { sortKey: 'name', sortDir: 'asc' }, [8, 9, 10, 6]],
  ['clients as they are shown', { sortKey: 'client_name', sortDir: 'desc' }, [9, 10, 8, 6]],
  ['by value, equals in the order of the list', { card: 'value', sortKey: 'id', sortDir: 'asc' }, [8, 9, 10, 6]],
  ['active ones', { card: 'active' }, [10, 8]],
  ['those at risk, critical ones too', { card: 'at-risk' }, [10, 8]],
  ['delayed ones, without critical ones', { health: 'delayed' }, []],
  ['on track, or without a word', { health: 'on-track' }, [9, 6]],
  ['a search in name, client and place', { search: ' mill' }, [10, 8]],
])('the list shows %s', (_name, view, ids) => {
  const shown = shownProjects(projects, { search: '', health: 'all', sortKey: 'updated_at', sortDir: 'desc', ...view });
  expect(shown.map(one => one.id)).toEqual(ids);
});

test('a bid entered twice is one bid, and those without a date come last', () => {
  const bid = (id: number, fields: Partial<Bid>) =>
    ({ id, status: 'Active', project_name: 'Hall', client: 'City', is_demo: 0, ...fields }) as Bid;
  const bids = [
    bid(1, { bid_due_date: null }),
    bid(2, { bid_due_date: '2026-02-01' }),
    bid(3, { bid_due_date: '2026-02-01', project_name: ' hall ' }),
    bid(4, { bid_due_date: '2026-01-01' }),
    bid(5, { bid_due_date: '2026-01-01', client: 'Town', status: 'active' }),
    bid(6, { bid_due_date: '2026-01-01', client: 'Town', is_demo: 1 }),
  ];
  expect(activeBids(bids).map(one => one.id)).toEqual([4, 2, 1]);
});

test("a tile's sparkline ends at its value", () => {
  expect(decorativeSeries(0)).toEqual(Array(10).fill(0));
  const series = decorativeSeries(12, 10, 1);
  expect([series.length, series.at(-1), Math.min(...series) >= 0]).toEqual([10, 12, true]);
});
