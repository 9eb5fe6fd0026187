import { normalized, type Stored } from '../../../rules/values/values.ts';

export const needsAttention = ({ health }: { health?: Stored }): boolean => ['at-risk', 'delayed', 'critical'].includes(normalized(health));
