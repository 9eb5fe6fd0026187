import { choices } from '../../kit/index.ts';

export const VENDOR_TYPES = choices({
  Supplier: 'blue',
  Subcontractor: 'purple',
  Manufacturer: 'green',
  Distributor: 'gray',
  Other: 'gray',
});
export const VENDOR_PROVINCES = choices(['AB', 'BC', 'MB', 'NB', 'NL', 'NS', 'NT', 'NU', 'ON', 'PEI', 'QC', 'SK', 'YT']);
export const RECIPIENT_TYPES = choices({ 1: 'Individual', 3: 'Corporation', 4: 'Partnership' });
