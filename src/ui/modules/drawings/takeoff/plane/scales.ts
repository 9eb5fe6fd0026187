import type { LengthUnit } from '../../../../../contract/tile.ts';

interface ScalePreset {
  group: string;
  label: string;
  /** PDF points per foot: 72 means that one inch on paper is one foot. */
  upf: number;
  unit: LengthUnit;
}

const POINTS_PER_INCH = 72;
const POINTS_PER_FOOT = 864;

const INCHES_TO_THE_FOOT = [[1], [3, 4], [1, 2], [3, 8], [1, 4], [3, 16], [1, 8], [3, 32], [1, 16]];
const FEET_TO_THE_INCH = [10, 20, 30, 40, 50, 60, 100];
const METRIC_RATIOS = [20, 50, 100, 200, 500];

export const SCALE_PRESETS: ScalePreset[] = [
  ...INCHES_TO_THE_FOOT.map(
    (fraction): ScalePreset => ({
      group: 'Architectural',
      label: `${fraction.join('/')}" = 1'`,
      upf: (POINTS_PER_INCH * fraction[0]!) / (fraction[1] ?? 1),
      unit: 'ft',
    }),
  ),
  ...FEET_TO_THE_INCH.map(
    (feet): ScalePreset => ({ group: 'Engineering', label: `1" = ${feet}'`, upf: POINTS_PER_INCH / feet, unit: 'ft' }),
  ),
  ...METRIC_RATIOS.map((ratio): ScalePreset => ({ group: 'Metric 1:X', label: `1:${ratio}`, upf: POINTS_PER_FOOT / ratio, unit: 'm' })),
];

export const presetOf = (upf: number): ScalePreset | undefined => SCALE_PRESETS.find(preset => Math.abs(preset.upf / upf - 1) < 1e-6);

/** A measured scale as a ratio, such as "1:48.2". An odd ratio shows the user that the calibration was inaccurate. */
export const ratioText = (upf: number): string => `1:${Number((POINTS_PER_FOOT / upf).toFixed(1))}`;
