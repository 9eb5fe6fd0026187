import { expect, it } from 'vitest';
import { handoverProgress } from './handover-rules.ts';
import { closeoutSections, currentLabel, rowOfItem } from './sections.ts';
import { formatWarrantyDuration, warrantyBand } from './warranty-rules.ts';

const today = new Date(2026, 3, 9, 23, 30);
const wordedItems = (province: string) => closeoutSections(province)[0].items.slice(3, 5);

it.each([
  ['QC', 'Québec Civil Code — QC', 30],
  ['YT', 'Construction Act — YT', 30],
  ['TX', 'Construction Act — TX', 30],
])('the checklist of a project in %s names its act and lien period', (province, act, days) => {
  expect(wordedItems(province)).toEqual([`Holdback released (${act})`, `Lien period clear (${days} days from substantial performance)`]);
});

it('the items worded after the province keep their rows in another one, and print in its wording', () => {
  const rows = wordedItems('ON').map((item_label, id) => ({ id, section_key: 'financial', item_label }));
  expect(wordedItems('QC').map(label => rowOfItem(rows, 'financial', label)?.id)).toEqual([0, 1]);
  expect(rows.map(row => currentLabel(closeoutSections('QC'), row))).toEqual(wordedItems('QC'));
});

const some = { warranties: [{}], permits: [{}] };
const all = {
  ...some,
  documents: ['As-Built', 'Manual', 'Inspection Report', 'Test Report', 'Subcontractor', 'Training'].map(type => ({ type })),
};
const ticks = (...completed: number[]) => {
  const { items } = closeoutSections('').find(({ key }) => key === 'handover')!;
  return completed.map((flag, index) => ({ section_key: 'handover', item_label: items[index]!, completed: flag }));
};

it.each([
  [{ documents: [{ type: 'AsBuilts' }] }, 0, '2026-05-29'],
  [some, 18, '2026-05-20'],
  [all, 70, '2026-04-24'],
  [{ ...all, checklist: ticks(1) }, 78, '2026-04-20'],
  [{ ...all, checklist: ticks(1, 1, 1, 0) }, 93, '2026-04-13'],
  [{ ...all, checklist: ticks(1, 1, 1, 1) }, 100, 'Ready'],
])('handover completion and its estimated date (%#)', (sources, percent, estimate) => {
  expect(handoverProgress(sources, today)).toMatchObject({ percent, estimate });
});

it.each([
  ['2027-01-15', '1yr'],
  ['2027-01-14', '11 mo'],
  ['2028-07-15', '2y 6mo'],
  ['2031-01-15', '5yrs'],
  ['2025-01-15', '< 1 mo'],
  ['', '—'],
])('a warranty from 2026-01-15 to "%s" lasts %s', (end_date, duration) => {
  expect(formatWarrantyDuration({ start_date: '2026-01-15', end_date })).toBe(duration);
});

it('only an active warranty expires soon, from the 90th day before its end to its last day', () => {
  const ends = ['2026-04-09', '2026-04-10', '2026-07-08', '2026-07-09'];
  expect(ends.map(end_date => warrantyBand({ status: 'Active', end_date }, today))).toEqual(['soon', 'soon', 'soon', 'later']);
  expect(warrantyBand({ status: 'Claimed', end_date: '2026-04-10' }, today)).toBeNull();
});
