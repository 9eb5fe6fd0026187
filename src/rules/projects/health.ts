import { normalized, type Stored } from '../values/values.ts';

/** Whether a project is at risk, delayed or critical. */
export const hasPoorHealth = ({ health }: { health?: Stored }): boolean => ['at-risk', 'delayed', 'critical'].includes(normalized(health));
