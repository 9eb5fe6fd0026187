import { CalendarClock } from 'lucide-react';
import { shortWeekdayAndDate, todayIso } from '../../../rules/values/dates.ts';
import { countOf, num, sumOf } from '../../../rules/values/values.ts';
import type { Row } from '../../../schema/tables.ts';
import { api } from '../../api.ts';
import {
  choice,
  choices,
  date,
  type Figure,
  FormPanel,
  figure,
  number,
  type OwnProps,
  own,
  pick,
  register,
  text,
  time,
} from '../../kit/index.ts';
import { tradesOf, workerNamed, workerNames } from './workers.ts';

type Shift = Row<'workforce_schedules'>;

const SHIFT_STATUSES = choices({
  scheduled: ['scheduled', 'blue'],
  confirmed: ['confirmed', 'green'],
  on_site: ['on site', 'cyan'],
  absent: ['absent', 'red'],
  completed: ['completed', 'gray'],
  cancelled: ['cancelled', 'yellow'],
});

const DAY_SHIFT = { shift_start: '07:00', shift_end: '15:30', hours: 8 };
const SHIFT_PRESETS: Record<string, Partial<Shift>> = {
  'Day (7am–3:30pm)': DAY_SHIFT,
  'Afternoon (3:30pm–12am)': { shift_start: '15:30', shift_end: '00:00', hours: 8 },
  'Night (11pm–7am)': { shift_start: '23:00', shift_end: '07:00', hours: 8 },
  Custom: {},
};

function ShiftPresets({ value, form }: OwnProps<Shift>) {
  return (
    <div className="line">
      {Object.entries(SHIFT_PRESETS).map(([label, preset]) => {
        const chosen = Boolean(value) && preset.shift_start === value;
        return (
          <button key={label} type="button" className="button" aria-pressed={chosen} onClick={() => form.set(preset)}>
            {label}
          </button>
        );
      })}
    </div>
  );
}

function shiftFigures(shifts: readonly Shift[], shown: readonly Shift[]): Figure[] {
  const today = shifts.filter(shift => shift.shift_date === todayIso());
  const absent = countOf(today, shift => shift.status === 'absent');
  return [
    figure("Today's Headcount", today.length),
    figure('Total Hours Shown', sumOf(shown, shift => num(shift.hours)).toFixed(1)),
    figure('Unique Workers', new Set(shown.map(shift => shift.worker_name)).size),
    figure('Absent Today', absent, { tone: 'red' }),
  ];
}

export const Shifts = register(
  {
    list: api.getWorkforceSchedules,
    save: api.saveWorkforceSchedule,
    remove: api.deleteWorkforceSchedule,
    also: { workers: api.getWorkers },
  },
  {
    title: 'Schedule',
    host: FormPanel,
    fields: [
      pick('worker_name', 'Worker Name', workerNames, {
        short: 'Worker',
        required: 'Worker name is required',
        placeholder: 'Pick from roster or type…',
        fills({ worker_name, trade, role }, { workers }) {
          const worker = workerNamed(workers, worker_name);
          return { worker_id: worker?.id ?? null, trade: worker?.trade || trade, role: worker?.role || role };
        },
      }),
      pick('trade', 'Trade', ({ workers }) => tradesOf(workers)),
      text('role', 'Role / Position', { short: 'Role', placeholder: 'e.g. Lead' }),
      date('shift_date', 'Date', { required: 'Date is required' }),
      own('shift_start', 'Shift Preset', ShiftPresets, { wide: 'two' }),
      time('shift_start', 'Start Time'),
      time('shift_end', 'End Time'),
      number('hours', 'Hours', { empty: 0, placeholder: '0' }),
      text('location', 'Location / Zone', { short: 'Location' }),
      text('supervisor', 'Supervisor'),
      choice('status', 'Status', SHIFT_STATUSES),
      text('notes', 'Notes', { wide: true }),
    ],
    blank: () => ({ ...DAY_SHIFT, trade: 'Laborer', shift_date: todayIso(), status: 'scheduled' }),
    columns: [
      { key: 'shift_date', as: shortWeekdayAndDate },
      'worker_name',
      'trade',
      'role',
      {
        label: 'Shift',
        fit: true,
        value: ({ shift_start, shift_end }) => (shift_start && shift_end ? `${shift_start}–${shift_end}` : null),
      },
      { key: 'hours', as: hours => `${num(hours)}h` },
      'location',
      'supervisor',
      'status',
    ],
    figures: ({ rows, shown }) => shiftFigures(rows, shown),
    filters: { shift_date: { all: 'Date', input: 'date' }, trade: 'All Trades', status: 'All Statuses' },
    csv: {
      name: 'workforce-schedule',
      file: () => 'workforce-schedule.csv',
      form: { quote: 'always', lineEnd: '\n' },
      columns: [
        'shift_date',
        'worker_name',
        'trade',
        'role',
        { key: 'shift_start', label: 'Start' },
        { key: 'shift_end', label: 'End' },
        { label: 'Hours', value: shift => shift.hours || '' },
        'location',
        'supervisor',
        'status',
        'notes',
      ],
    },
    texts: {
      add: 'Add Shift',
      edit: 'Edit Shift',
      added: 'Schedule entry saved',
      updated: 'Schedule entry saved',
      notSaved: 'Could not save schedule entry',
      deleted: '',
      notDeleted: 'Delete failed',
      remove: { title: 'Remove Schedule Entry', message: 'Remove this schedule entry?', confirmLabel: 'Remove', danger: true },
      empty: { icon: <CalendarClock />, title: 'No shifts scheduled' },
      addFirst: 'Schedule First Shift',
    },
  },
);
