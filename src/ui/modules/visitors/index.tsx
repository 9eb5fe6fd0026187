import { shortDateAndTime, toIsoDate } from '../../../rules/values/dates.ts';
import { api } from '../../api.ts';
import { choice, choices, dateTime, FormPanel, register, text } from '../../kit/index.ts';
import { timeOnSite, visitorFigures } from './rules.ts';

const VISIT_PURPOSES = choices([
  'Site inspection',
  'Delivery / pickup',
  'Subcontractor visit',
  'Client / owner walk',
  'Consultant / engineer',
  'Tradesperson',
  'Sales / vendor visit',
  'Regulatory inspector',
  'Tour / training',
  'Other',
]);

const now = () => new Date();
/** As the sign-in is stored: local time, to the minute. */
const wallClock = (moment: Date) => `${toIsoDate(moment)}T${moment.toTimeString().slice(0, 5)}`;

export default register(
  { list: api.getSiteVisitors, save: api.saveSiteVisitor, remove: api.deleteSiteVisitor },
  {
    title: 'Site Visitor Log',
    line: ({ project }) => `Sign-in / sign-out · access tracking · ${project?.name ?? 'No project'}`,
    all: true,
    host: FormPanel,
    fields: [
      text('visitor_name', 'Visitor Name', { short: 'Visitor', required: 'Enter visitor name' }),
      text('company', 'Company'),
      text('phone', 'Phone'),
      choice('purpose', 'Purpose', VISIT_PURPOSES),
      text('host', 'Host (your team)', { short: 'Host' }),
      dateTime('check_in', 'Check In Time', { short: 'Check In' }),
      text('notes', 'Notes', { wide: true }),
    ],
    blank: () => ({ purpose: 'Site inspection', check_in: wallClock(now()) }),
    columns: [
      'visitor_name',
      'company',
      'purpose',
      'host',
      { key: 'check_in', as: shortDateAndTime },
      { key: 'check_out', label: 'Check Out', as: shortDateAndTime },
      { label: 'Duration', value: timeOnSite, align: 'right' },
    ],
    figures: ({ rows }) => visitorFigures(rows, toIsoDate(now())),
    filters: { check_in: { all: 'Day', input: 'date' } },
    search: ['visitor_name', 'company', 'host'],
    actions: [
      {
        label: 'Sign Out',
        column: 'check_out',
        when: visit => !visit.check_out,
        run: (visit, list) => list.save({ id: visit.id, check_out: now().toISOString() }, { failed: 'Check-out failed' }),
      },
    ],
    csv: {
      name: 'site-visitors',
      label: 'CSV',
      form: { quote: 'always', lineEnd: '\n' },
      columns: [
        'visitor_name',
        'company',
        'purpose',
        'host',
        'phone',
        'check_in',
        { label: 'Check Out', value: visit => visit.check_out && wallClock(new Date(visit.check_out)) },
        { label: 'Duration', value: timeOnSite },
        'notes',
      ],
    },
    texts: {
      add: 'Sign In Visitor',
      edit: '',
      save: 'Sign In',
      search: 'Search name / company / host…',
      added: '',
      updated: '',
      deleted: '',
      notSaved: 'Save failed',
      notDeleted: 'Delete failed',
      remove: { title: 'Delete Entry?', message: 'Remove this visitor log entry?', danger: true },
      empty: 'No visitor logs yet',
    },
  },
);
