import { choices } from '../../kit/index.ts';

export const EQUIPMENT_TYPES = choices([
  'Crane',
  'Excavator',
  'Loader',
  'Forklift',
  'Boom Lift',
  'Scissor Lift',
  'Compactor',
  'Generator',
  'Compressor',
  'Welding Machine',
  'Vehicle',
  'Trailer',
  'Pump',
  'Other',
]);
export const EQUIPMENT_STATUSES = choices({
  available: ['Available', 'green'],
  'in-use': ['In Use', 'blue'],
  maintenance: ['Maintenance', 'yellow'],
  repair: ['Repair', 'red'],
  retired: ['Retired', 'gray'],
});
export const PM_TYPES = choices([
  'Oil Change',
  'Filter Replacement',
  'Inspection',
  'Certification',
  'Major Service',
  'Tire/Track',
  'Hydraulic',
  'Other',
]);
