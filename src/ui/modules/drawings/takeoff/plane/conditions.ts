import type { ObjectMeta } from '../../../../../contract/tile.ts';

/** What is being taken off: new objects get its colour and waste, and are totalled under it. */
export interface Condition {
  id: string;
  name: string;
  type: 'linear' | 'area' | 'count' | 'volume';
  color: string;
  trade: string;
  /** In percent. */
  wasteFactor: number;
  labelPrefix: string;
}

export const DEFAULT_CONDITIONS: Condition[] = [
  { id: 'cond-1', name: 'Concrete Slab', type: 'area', color: '#a78bfa', trade: 'Concrete', wasteFactor: 5, labelPrefix: 'Slab' },
  { id: 'cond-2', name: 'Exterior Wall', type: 'linear', color: '#fb923c', trade: 'Masonry', wasteFactor: 10, labelPrefix: 'Ext Wall' },
  {
    id: 'cond-3',
    name: 'Interior Partition',
    type: 'linear',
    color: '#22d3ee',
    trade: 'Framing',
    wasteFactor: 10,
    labelPrefix: 'Int Wall',
  },
  { id: 'cond-4', name: 'Roofing Area', type: 'area', color: '#84cc16', trade: 'Roofing', wasteFactor: 15, labelPrefix: 'Roof' },
  { id: 'cond-5', name: 'Floor Tile', type: 'area', color: '#f59e0b', trade: 'Finishes', wasteFactor: 10, labelPrefix: 'Tile' },
  { id: 'cond-6', name: 'Door / Window', type: 'count', color: '#ec4899', trade: 'Doors', wasteFactor: 0, labelPrefix: 'Opening' },
  { id: 'cond-7', name: 'Plumbing Fixture', type: 'count', color: '#06b6d4', trade: 'Plumbing', wasteFactor: 0, labelPrefix: 'Fixture' },
  { id: 'cond-8', name: 'Concrete Footing', type: 'volume', color: '#94a3b8', trade: 'Concrete', wasteFactor: 5, labelPrefix: 'Footing' },
];

/** The condition supplies defaults for the meta, unless the meta already has a condition. */
export function withCondition(meta: ObjectMeta, condition: Condition | null): ObjectMeta {
  if (!condition || meta.conditionId) return meta;
  const { id, color, trade, wasteFactor, labelPrefix } = condition;
  return { color, trade, wasteFactor, label: labelPrefix, ...meta, conditionId: id };
}
