import { normalized } from '../values/values.ts';

/** Lines share a rate history when scope, name and unit agree; name and unit in any case. */
export const rateHistoryKey = (scope: string | null, name: string | null, unit: string | null): string =>
  `${(scope ?? '').trim()}|${normalized(name)}|${normalized(unit)}`;
