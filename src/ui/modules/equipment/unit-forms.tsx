import { api } from '../../api.ts';
import { act, choice, date, type Field, Fields, FormPanel, FormRow, money, number, text, useForm } from '../../kit/index.ts';
import { PM_TYPES } from './choices.ts';
import { type Maintenance, maintenanceRow, type Unit } from './rules.ts';

interface UnitFormProps {
  unit: Unit;
  onClose: () => void;
}

const BLANK_PM = { pm_type: 'Oil Change', status: 'scheduled' };
const MAINTENANCE: Field<Maintenance>[] = [
  choice('pm_type', 'PM Type', PM_TYPES),
  date('scheduled_date', 'Scheduled Date'),
  date('completed_date', 'Completed Date'),
  text('performed_by', 'Performed By'),
  money('cost', 'Cost ($)'),
  number('scheduled_hours', 'Hours at Service'),
  text('notes', 'Notes', { wide: true }),
];

export function MaintenanceForm({ unit, onClose }: UnitFormProps) {
  const form = useForm<Maintenance>(BLANK_PM, {
    fields: MAINTENANCE,
    save: entry =>
      act(() => api.saveEquipmentPM({ ...maintenanceRow(entry), equipment_id: unit.id }), { done: 'PM scheduled', failed: 'Failed' }),
    closed: onClose,
  });
  return (
    <FormPanel form={form} title="Schedule Maintenance" saveLabel="Add to Schedule">
      <Fields form={form} of={MAINTENANCE} />
    </FormPanel>
  );
}

export function HoursBox({ unit, onClose }: UnitFormProps) {
  const title = `Update hours for ${unit.name}`;
  const fields: Field<Unit>[] = [
    number('engine_hours', title, {
      placeholder: 'Hours',
      check: ({ engine_hours }) => (engine_hours ?? -1) < 0 && 'Enter a valid hours value',
    }),
  ];
  const form = useForm<Unit>(
    { engine_hours: unit.engine_hours || 0 },
    {
      fields,
      save: hours => act(() => api.saveEquipment({ ...hours, id: unit.id }), { done: 'Updated', failed: 'Save failed' }),
      closed: onClose,
    },
  );
  return (
    <FormRow form={form} title={title}>
      <Fields form={form} of={fields} />
    </FormRow>
  );
}
