import { SECRET_MASK } from '../../rules/values/secrets.ts';
import { wrapSecret } from '../settings/store.ts';

/** Secret columns are stored encrypted. Windows receive a mask, which shows only whether a secret is set. */

export const masked = <Record extends object, Field extends keyof Record>(record: Record, field: Field): Record => ({
  ...record,
  [field]: record[field] ? SECRET_MASK : '',
});

/** Encrypts the secret for storage. If the mask is sent back, the stored secret is kept. */
export function wrapped<Record extends object, Field extends keyof Record>(record: Record, field: Field): Record {
  if (!(field in record)) return record;
  const { [field]: secret, ...others } = record;
  return (secret === SECRET_MASK ? others : { ...others, [field]: wrapSecret(secret) }) as Record;
}
