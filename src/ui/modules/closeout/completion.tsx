import type { LucideIcon } from 'lucide-react';
import { Badge, band, ProgressBar, type Tone } from '../../kit/index.ts';

export const CompletionBar = ({ percent, label }: { percent: number; label: string }) => (
  <ProgressBar
    percent={percent}
    label={label}
    tone={band<Tone>(
      percent,
      [
        [100, 'green'],
        [70, 'blue'],
        [40, 'yellow'],
      ],
      'gray',
    )}
  />
);

/** A section or category in short: its icon, the first word of its label and a count. */
export const Chip = ({ Icon, label, count, tone }: { Icon: LucideIcon; label: string; count: string | number; tone: Tone }) => (
  <Badge tone={tone} title={label}>
    <Icon aria-hidden="true" />
    {label.split(' ')[0]} {count}
  </Badge>
);
