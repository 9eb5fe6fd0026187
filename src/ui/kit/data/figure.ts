import type { ReactNode } from 'react';
import type { Tone } from './choices.ts';

/** A key figure shown at the top of a screen. */
export interface Figure {
  label: string;
  value: ReactNode;
  sub?: string;
  tone?: Tone;
  icon?: ReactNode;
}

export const figure = (label: string, value: ReactNode, more: Omit<Figure, 'label' | 'value'> = {}): Figure => ({ label, value, ...more });
