import { CircleCheck, Clock, Gauge, Pencil, Trash2, Truck, Wrench } from 'lucide-react';
import { useState } from 'react';
import { countOf, groupBy } from '../../../rules/values/values.ts';
import {
  ActionButton,
  Badge,
  Collapsible,
  companyMoney,
  Details,
  EmptyState,
  type RecordList,
  StatusBadge,
  Switch,
  UnsavedHere,
  useMayWrite,
  useUnsavedPart,
} from '../../kit/index.ts';
import { useProjects } from '../../shell/index.ts';
import { EQUIPMENT_STATUSES } from './choices.ts';
import { dueLabel, hoursAtService, isOverdueMaintenance, type Maintenance, type Unit } from './rules.ts';
import { HoursBox, MaintenanceForm } from './unit-forms.tsx';

type Fleet = RecordList<Unit, { rows: Unit[]; maintenance: Maintenance[] }>;

function due(date: string | null) {
  const { text, tone } = dueLabel(date, new Date());
  return <span className={`text-${tone}`}>{text}</span>;
}

const amount = (value: number | null, per = '') => (value ? companyMoney(value) + per : '');

function MaintenanceLine({ entry }: { entry: Maintenance }) {
  const hours = hoursAtService(entry);
  const facts = [
    entry.scheduled_date,
    entry.completed_date && `Done: ${entry.completed_date}`,
    hours && `${hours}h`,
    amount(entry.cost),
    entry.performed_by && `by ${entry.performed_by}`,
  ];
  return (
    <p className="line">
      {entry.completed_date ? (
        <CircleCheck className="text-green" aria-label="Done" />
      ) : (
        <Clock className="text-yellow" aria-label="Pending" />
      )}
      <strong>{entry.pm_type}</strong>
      {facts.filter(Boolean).join(' · ')}
    </p>
  );
}

function EquipmentCard({ unit, maintenance, list }: { unit: Unit; maintenance: Maintenance[]; list: Fleet }) {
  const mayWrite = useMayWrite();
  const project = useProjects().projects.find(({ id }) => id === unit.assigned_project_id);
  const [scheduling, setScheduling] = useState(false);
  const [updatingHours, setUpdatingHours] = useState(false);
  const overdue = countOf(maintenance, entry => isOverdueMaintenance(entry, new Date()));
  const facts = [
    unit.type,
    unit.make && unit.model && [unit.make, unit.model, unit.year].join(' ').trim(),
    project && `→ ${project.name}`,
    unit.engine_hours && `${unit.engine_hours}h`,
  ];
  return (
    <>
      <Collapsible
        className={unit.status === 'retired' ? 'retired' : ''}
        summary={
          <>
            <strong className="cut">{unit.name}</strong>
            <StatusBadge status={unit.status} of={EQUIPMENT_STATUSES} />
            {overdue > 0 && <Badge tone="red">{overdue} PM overdue</Badge>}
            <span className="cut grow quiet">{facts.filter(Boolean).join(' · ')}</span>
          </>
        }
        actions={
          mayWrite && (
            <>
              <ActionButton iconOnly label="Edit" icon={<Pencil />} run={() => list.edit(unit)} />
              <ActionButton iconOnly tone="danger" label="Delete" icon={<Trash2 />} run={() => list.remove(unit)} />
            </>
          )
        }
      >
        <Details
          of={{
            'Serial:': unit.serial_number,
            'Plate:': unit.license_plate,
            'Hourly:': amount(unit.hourly_rate, '/hr'),
            'Daily:': amount(unit.daily_rate, '/day'),
            'Next Service:': due(unit.next_service_date),
            'Insurance:': due(unit.insurance_expiry),
            'Certification:': due(unit.certification_expiry),
            'Value:': amount(unit.purchase_cost),
          }}
        />
        {maintenance.length > 0 && <h3>Maintenance History</h3>}
        {maintenance.map(entry => (
          <MaintenanceLine key={entry.id} entry={entry} />
        ))}
        {mayWrite && (
          <div className="line">
            <ActionButton label="Schedule PM" icon={<Wrench />} run={() => setScheduling(true)} />
            <ActionButton label="Update Hours" icon={<Gauge />} run={() => setUpdatingHours(true)} />
          </div>
        )}
        {unit.notes && <i className="quiet lines-kept">{unit.notes}</i>}
      </Collapsible>
      {scheduling && <MaintenanceForm unit={unit} onClose={() => setScheduling(false)} />}
      {updatingHours && <HoursBox unit={unit} onClose={() => setUpdatingHours(false)} />}
    </>
  );
}

export function UnitCards({ list }: { list: Fleet }) {
  const { rows, maintenance } = list.context;
  const [status, setStatus] = useState('');
  const unsaved = useUnsavedPart();
  if (rows.length === 0) {
    return (
      <EmptyState
        icon={<Truck />}
        title="No equipment registered"
        message="Add your fleet, cranes, and machinery to track maintenance and costs."
      />
    );
  }
  const filters = [{ value: '', label: 'All' }, ...EQUIPMENT_STATUSES.options]
    .map(({ value, label }) => ({ value: String(value), label, units: rows.filter(unit => !value || unit.status === value) }))
    .filter(({ units }) => units.length > 0)
    .map(filter => ({ ...filter, name: `${filter.label} (${filter.units.length})` }));
  const chosen = filters.find(filter => filter.value === status) ?? filters[0];
  // Another filter may take away a card whose form is being filled in.
  const choose = async (name: string) => (await unsaved.mayLeave()) && setStatus(filters.find(filter => filter.name === name)!.value);
  const byUnit = groupBy(maintenance, entry => entry.equipment_id);
  return (
    <div className="equipment">
      <Switch label="Status" names={filters.map(({ name }) => name)} value={chosen.name} onChange={choose} />
      <UnsavedHere value={unsaved.here}>
        {chosen.units.map(unit => (
          <EquipmentCard key={unit.id} unit={unit} maintenance={byUnit.get(unit.id) ?? []} list={list} />
        ))}
      </UnsavedHere>
    </div>
  );
}
