import type { financing } from '../../contract/financing.ts';
import type { Handlers } from '../../contract/operation.ts';
import type { Row } from '../../schema/tables.ts';
import { inTransaction, row, value } from '../core/database.ts';
import { upsert } from '../core/writer.ts';

const capacity = () => row<Row<'bonding_capacity'>>('select * from bonding_capacity order by id desc limit 1') ?? null;

export const bonding: Handlers<typeof financing> = {
  getBondingCapacity: capacity,

  /** The company has one capacity, whatever id the record carries. */
  saveBondingCapacity: record =>
    inTransaction(() => {
      const id = capacity()?.id;
      return upsert('bonding_capacity', { ...record, id }, id);
    }),

  getBondedInFlight: () => ({
    bonded_in_flight: value<number>(
      `select total(contract_value) from projects
       where coalesce(is_demo, 0) = 0 and lower(status) in ('active', 'in progress', 'in-progress', 'construction')`,
    )!,
  }),
};
