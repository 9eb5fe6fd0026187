import { choices } from '../../kit/index.ts';

export const INCIDENT_TYPES = choices({
  'Near Miss': 'yellow',
  'First Aid': 'blue',
  'Medical Aid': 'orange',
  'Lost Time': 'red',
  Fatality: 'red',
});
export const BODY_PARTS = choices([
  'Head',
  'Eye',
  'Neck',
  'Shoulder',
  'Arm',
  'Hand',
  'Finger',
  'Back',
  'Torso',
  'Leg',
  'Knee',
  'Foot',
  'Other',
]);
export const INVESTIGATION_STATUSES = choices({ Open: 'blue', 'In Progress': 'yellow', Closed: 'green' });
export const REPORTED_TO_OPTIONS = choices(['Supervisor', 'Safety Officer', 'WSIB', 'MOL']);
export const SAFETY_INSPECTION_STATUSES = choices({ Open: 'blue', Closed: 'green' });
