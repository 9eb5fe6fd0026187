import { band, type Tone } from '../../kit/data/choices.ts';
import { formatAmount, withSign } from '../../shared/cost/formats.ts';

export const signedMoney = withSign(formatAmount);

/** The first two words of a longer name. */
export function shortLabel(text: string): string {
  const words = text.trim().split(/\s+/);
  return words.length > 2 ? `${words[0]} ${words[1]}…` : text;
}

export const capitalised = (text: string): string => text.replace(/(^|\s)\p{L}/gu, start => start.toUpperCase());

export const NEUTRAL = '#94a3b8';

const chartPalette = ['#2563eb', '#7c3aed', '#0891b2', '#059669', '#d97706', '#dc2626', '#6366f1', '#db2777', '#0e7490', '#92400e'];

export const paletteColour = (index: number): string => chartPalette[index % chartPalette.length]!;

/** By status label, compared exactly: a colour for charts, a tone for badges. */
export const projectStatusColours = new Map<unknown, { colour: string; tone: Tone }>([
  ['Active', { colour: '#2563eb', tone: 'blue' }],
  ['Tender', { colour: '#7c3aed', tone: 'purple' }],
  ['Completed', { colour: '#16a34a', tone: 'green' }],
  ['On Hold', { colour: '#d97706', tone: 'yellow' }],
  ['Cancelled', { colour: '#dc2626', tone: 'red' }],
]);

export const costCategoryColours = new Map([
  ['direct', '#2563eb'],
  ['indirect', '#7c3aed'],
  ['general conditions', '#0891b2'],
  ['contingency', '#d97706'],
  ['change order', '#dc2626'],
  ['committed', '#16a34a'],
  ['subcontract', '#059669'],
  ['purchase order', '#6366f1'],
  ['material', '#92400e'],
  ['labour', '#db2777'],
  ['equipment', '#0e7490'],
]);

const PROGRESS_COLOURS = { green: '#16a34a', blue: '#2563eb', yellow: '#f59e0b' };

export const progressTone = (percent: number) =>
  band<keyof typeof PROGRESS_COLOURS>(
    percent,
    [
      [75, 'green'],
      [40, 'blue'],
    ],
    'yellow',
  );

export const progressColour = (percent: number): string => PROGRESS_COLOURS[progressTone(percent)];
