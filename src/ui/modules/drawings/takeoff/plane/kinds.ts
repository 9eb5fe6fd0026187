import type { ObjectKind, StoredObject } from '../../../../../contract/tile.ts';
import type { Point } from './geometry.ts';

export interface TakeoffObject extends Omit<StoredObject, 'points'> {
  points: Point[];
}

/** An object that is not stored yet. */
export type Shape = Pick<TakeoffObject, 'kind' | 'points' | 'meta'>;

interface KindTraits {
  name: string;
  /** With fewer points it is neither finished nor drawn. */
  minPoints: number;
  /** Its last point joins the first. */
  closed?: true;
  /** A press inside it picks it. */
  hitInside?: true;
  /** It adds to the quantity of its condition; the other kinds only annotate. */
  measures?: true;
  color?: string;
}

const KINDS: Record<ObjectKind, KindTraits> = {
  linear: { name: 'Length', minPoints: 2, measures: true, color: '#38bdf8' },
  area: { name: 'Area', minPoints: 3, closed: true, hitInside: true, measures: true, color: '#34d399' },
  volume: { name: 'Volume', minPoints: 3, closed: true, hitInside: true, measures: true, color: '#a78bfa' },
  count: { name: 'Count', minPoints: 1, measures: true, color: '#f472b6' },
  rect: { name: 'Rectangle', minPoints: 2 },
  highlight: { name: 'Highlight', minPoints: 2, hitInside: true },
  angle: { name: 'Angle', minPoints: 2 },
  text: { name: 'Text', minPoints: 1 },
};

/** A project written by a later version may hold kinds that this one does not draw. */
const UNKNOWN: KindTraits = { name: 'Object', minPoints: Number.POSITIVE_INFINITY };

export const traitsOf = (kind: ObjectKind): KindTraits => KINDS[kind] ?? UNKNOWN;
export const colorForKind = (kind: ObjectKind): string => traitsOf(kind).color ?? '#2563eb';
