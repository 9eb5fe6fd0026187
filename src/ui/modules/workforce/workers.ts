import { WORKER_TRADES } from '../../../data/trades.ts';
import type { Row } from '../../../schema/tables.ts';
import { mergeCustomOptions } from '../../kit/index.ts';

type Roster = readonly Row<'workers'>[];

export const workerNames = ({ workers }: { workers: Roster }) => workers.map(worker => worker.name);

/** Shifts and certifications name their worker by text, and are linked to the roster only by the exact name. */
export const workerNamed = (workers: Roster, name: string | undefined) => workers.find(worker => worker.name === name);

export const tradesOf = (workers: Roster) =>
  mergeCustomOptions(
    WORKER_TRADES,
    workers.map(worker => worker.trade),
  );
