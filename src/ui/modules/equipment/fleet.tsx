import { todayIso } from '../../../rules/values/dates.ts';
import { api } from '../../api.ts';
import { Badge, choice, date, flag, number, option, register, StatusBadge, text } from '../../kit/index.ts';
import { EQUIPMENT_STATUSES } from './choices.ts';

const reading = (value: unknown) => (Number(value) ? String(value) : '—');

export const VehicleInspections = register(
  { list: api.getDvir, save: api.saveDvir, also: { units: api.getEquipment } },
  {
    title: 'DVIR (Daily Vehicle Inspection)',
    line: 'Daily Vehicle Inspection Reports',
    parent: null,
    fields: [
      choice('equipment_id', 'Equipment', ({ units }) => units.map(unit => option(unit.id, unit.name)), { required: 'Pick equipment' }),
      date('inspection_date', 'Date'),
      text('inspected_by', 'Inspector', { wide: true }),
      number('odometer', 'Odometer', { short: 'Odom' }),
      number('engine_hours', 'Hours meter', { short: 'Hours' }),
      text('defects', 'Defects observed', { short: 'Defects', rows: 2, placeholder: 'Tires, brakes, lights, fluids, leaks…' }),
      flag('safe_to_operate', 'Safe to operate', { short: 'Safe?' }),
      flag('defects_corrected', 'Defects corrected before use'),
      text('notes', 'Notes', { rows: 2 }),
    ],
    blank: ({ units }) => ({
      equipment_id: units[0]?.id,
      inspection_date: todayIso(),
      safe_to_operate: 1,
      defects_corrected: 0,
    }),
    columns: [
      'inspection_date',
      {
        label: 'Equipment',
        value: ({ equipment_id }, { units }) => units.find(unit => unit.id === equipment_id)?.name ?? `#${equipment_id}`,
      },
      'inspected_by',
      { key: 'engine_hours', as: reading },
      { key: 'odometer', as: reading },
      { key: 'defects', as: defects => String(defects || 'None') },
      { key: 'safe_to_operate', show: report => (report.safe_to_operate ? <Badge tone="green">YES</Badge> : <Badge tone="red">NO</Badge>) },
    ],
    texts: { add: 'New DVIR', edit: '', added: 'Saved', notSaved: 'Save failed', empty: 'No inspections recorded yet.' },
  },
);

export const Telematics = register(
  { list: api.getEquipment },
  {
    title: 'Telematics',
    line: 'Equipment Telematics',
    parent: null,
    columns: [
      { key: 'name', label: 'Asset' },
      { key: 'status', label: 'Status', show: unit => <StatusBadge status={unit.status} of={EQUIPMENT_STATUSES} /> },
      { key: 'engine_hours', label: 'Engine hrs', align: 'right' },
      { key: 'fuel_l', label: 'Fuel L', align: 'right' },
      {
        label: 'Last loc',
        value: ({ gps_lat, gps_lon }) => (gps_lat && gps_lon ? `${gps_lat.toFixed(4)}, ${gps_lon.toFixed(4)}` : null),
        fit: true,
      },
      { label: 'Last update', value: unit => unit.updated_at?.slice(0, 16).replace('T', ' '), fit: true },
    ],
    below: () => (
      <p className="quiet small">
        Telematics fields (engine hours, fuel litres, GPS) are read from the equipment record. Hook your fleet provider's webhook to update
        these fields via the equipment save API — same payload as the manual editor.
      </p>
    ),
    texts: { notLoaded: 'Could not load equipment', empty: 'No equipment registered.' },
  },
);
