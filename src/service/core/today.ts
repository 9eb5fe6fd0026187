import { toIsoDate } from '../../rules/values/dates.ts';

/** The local calendar date, which every business date that the service stamps takes. The database's `date('now')` is UTC. */
export const today = (): string => toIsoDate(new Date());
