import { SECRET_MASK } from '../../rules/values/secrets.ts';
import { wrapSecret } from '../settings/store.ts';

/** Columns that hold a secret are stored wrapped, and windows see of them only whether there is one. */

export const masked = <Record extends object, Field extends keyof Record>(record: Record, field: Field): Record => ({
  ...record,
  [field]: record[field] ? SECRET_MASK : '',
});

/** The record as it is stored. The mask coming back leaves the stored secret as it is. */
export function wrapped<Record extends object, Field extends keyof Record>(record: Record, field: Field): Record {
  if (!(field in record)) return record;
  const { [field]: secret, ...others } = record;
  return (secret === SECRET_MASK ? others : { ...others, [field]: wrapSecret(secret) }) as Record;
}
