import { choices } from '../../kit/index.ts';

export const CONTACT_ROLES = choices({
  Owner: 'purple',
  Architect: 'blue',
  Engineer: 'cyan',
  GC: 'orange',
  Subcontractor: 'yellow',
  Supplier: 'green',
  Authority: 'red',
  Other: 'gray',
});
export const PROVINCES = choices(['AB', 'BC', 'MB', 'NB', 'NL', 'NS', 'NT', 'NU', 'ON', 'PE', 'QC', 'SK', 'YT']);
export const CONSENT_METHODS = choices(['checkbox-form', 'verbal', 'written', 'existing-relationship']);
