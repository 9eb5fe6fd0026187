import { HardHat } from 'lucide-react';
import { api } from '../../api.ts';
import { Badge, choice, date, flag, number, recordScreen, register, text } from '../../kit/index.ts';
import { FieldEntries } from '../../shared/site/field-entries.tsx';
import { scoreText } from '../../shared/site/scores.ts';
import { BODY_PARTS, INCIDENT_TYPES, INVESTIGATION_STATUSES, REPORTED_TO_OPTIONS, SAFETY_INSPECTION_STATUSES } from './choices.ts';
import { incidentFigures } from './rules.ts';

const texts = (emptyTitle: string) => ({
  notLoaded: 'Failed to load safety data',
  remove: { title: 'Delete this safety record?', message: 'This cannot be undone.', danger: true },
  empty: { icon: <HardHat />, title: emptyTitle, message: 'Add a record using the button above.' },
});

const Incidents = register(
  { list: api.getIncidents, save: api.saveIncident, remove: api.deleteIncident },
  {
    title: 'Incidents',
    fields: [
      date('date', 'Date', { required: true }),
      choice('incident_type', 'Type', INCIDENT_TYPES, { required: true }),
      text('description', 'Description', { required: true, rows: 3 }),
      text('corrective_action', 'Corrective Actions', { rows: 3 }),
      text('injured_party', 'Injured Party'),
      choice('body_part', 'Body Part', BODY_PARTS, { placeholder: '—' }),
      text('root_cause', 'Root Cause'),
      choice('status', 'Investigation Status', INVESTIGATION_STATUSES, { short: 'Investigation' }),
      choice('reported_to', 'Reported To', REPORTED_TO_OPTIONS),
      date('report_date', 'Report Date'),
      date('return_to_work_date', 'Return to Work Date'),
      text('wsib_number', 'WSIB Claim #', {
        short: 'WSIB Claim#',
        placeholder: 'e.g. 123456789',
        when: ({ incident_type }) => incident_type === 'Medical Aid' || incident_type === 'Lost Time',
      }),
    ],
    blank: { date: '', incident_type: 'Near Miss', status: 'Open', reported_to: 'Supervisor' },
    columns: ['date', 'incident_type', 'description', 'injured_party', 'body_part', 'status', 'wsib_number'],
    figures: ({ rows }) => incidentFigures(rows, new Date()),
    csv: 'safety-incidents',
    print: 'Safety Register',
    texts: { ...texts('No incidents recorded'), add: 'Add Incident', edit: 'Edit Incident' },
  },
);

const Inspections = register(
  { list: api.getInspections, save: api.saveInspection, remove: api.deleteInspection },
  {
    title: 'Inspections',
    fields: [
      date('date', 'Date', { required: true }),
      text('inspector', 'Inspector', { required: true }),
      text('location', 'Area / Location', { required: true }),
      number('score', 'Score (0–100)', { short: 'Score (%)', whole: true, min: 0, max: 100 }),
      text('items_inspected', 'Items Inspected', { rows: 3 }),
      text('deficiencies', 'Deficiencies Found', { short: 'Deficiencies', rows: 3 }),
      text('corrective_actions', 'Corrective Actions', { rows: 3 }),
      choice('status', 'Status', SAFETY_INSPECTION_STATUSES),
      date('next_inspection_date', 'Next Inspection Date'),
    ],
    // Sent as empty, so that the table's defaults (today, a score of 100) never fill a field that was left empty.
    blank: { date: '', score: null, status: 'Open' },
    columns: ['date', 'inspector', 'location', { key: 'score', as: scoreText }, 'deficiencies', { key: 'status', inline: true }],
    csv: 'safety-inspections',
    print: 'Safety Register',
    texts: { ...texts('No inspections recorded'), add: 'Add Inspection', edit: 'Edit Inspection' },
  },
);

const Talks = register(
  { list: api.getToolboxTalks, save: api.saveToolboxTalk, remove: api.deleteToolboxTalk },
  {
    title: 'Toolbox Talks',
    fields: [
      date('date', 'Date', { required: true }),
      text('topic', 'Topic', { required: true }),
      text('facilitator', 'Presenter', { required: true }),
      number('attendees', 'Attendees', { whole: true, min: 0 }),
      number('duration', 'Duration (min)', { whole: true, min: 0 }),
      text('notes', 'Notes', { rows: 3 }),
      flag('signed', 'Signed attendance sheet collected', { short: 'Signed', wide: true }),
    ],
    blank: { date: '', duration: null, signed: 0 },
    columns: [
      'date',
      'topic',
      'facilitator',
      // A text column, which would sort 14 before 9.
      { key: 'attendees', value: talk => Number(talk.attendees) || talk.attendees },
      'duration',
      {
        key: 'signed',
        as: signed => (signed ? 'Yes' : 'No'),
        show: talk => (talk.signed ? <Badge tone="green">Yes</Badge> : <Badge>No</Badge>),
      },
    ],
    csv: 'safety-talks',
    print: 'Safety Register',
    texts: { ...texts('No talks recorded'), add: 'Add Toolbox Talk', addButton: 'Add Talk', edit: 'Edit Toolbox Talk' },
  },
);

export default recordScreen({
  title: 'Safety Management',
  tabs: [Incidents, Inspections, Talks],
  stack: [() => <FieldEntries kind="safety" />],
});
