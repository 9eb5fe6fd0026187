import { todayIso } from '../../../rules/values/dates.ts';
import { api } from '../../api.ts';
import { choice, choices, date, number, type Question, recordScreen, register, Tick, text } from '../../kit/index.ts';

const TEXTS = {
  addButton: 'Add',
  edit: 'Edit Record',
  added: 'Saved',
  updated: 'Saved',
  notSaved: 'Save failed',
  remove: { title: 'Delete entry?', danger: true } satisfies Question,
  deleted: '',
};

const ACCEPTED = {
  key: 'accepted' as const,
  align: 'center' as const,
  show: (row: { accepted: number | null }) => <Tick on={row.accepted} />,
};

/** A stored zero shows as an empty field. */
const measure = { write: (value: unknown) => String(value || '') };

const Pours = register(
  { list: api.getConcretePours, save: api.saveConcretePour, remove: api.deleteConcretePour },
  {
    title: 'Concrete Pours',
    line: 'Concrete Pour Records',
    fields: [
      date('pour_date', 'Pour date', { short: 'Date' }),
      text('location', 'Location', { required: 'Location required', placeholder: 'Grid A1-B3 footings' }),
      text('mix_design', 'Mix design', { short: 'Mix', placeholder: '32 MPa, 80mm slump, 5–7% air' }),
      number('volume_m3', 'Volume m³', { short: 'Vol m³', ...measure }),
      number('strength_mpa', 'Strength MPa', measure),
      number('slump_mm', 'Slump mm', { short: 'Slump', ...measure }),
      number('air_pct', 'Air %', measure),
      number('temp_c', 'Temp °C', measure),
      text('supplier', 'Supplier'),
      text('ticket_number', 'Ticket #', { short: 'Ticket' }),
      number('seven_day_strength', '7-day strength MPa', { short: '7-Day', ...measure }),
      number('twenty_eight_day_strength', '28-day strength MPa', { short: '28-Day', ...measure }),
      number('test_cylinder_count', 'Test cylinders count', { short: 'Cyls', whole: true, empty: 0 }),
      text('notes', 'Notes', { rows: 2 }),
    ],
    blank: () => ({ pour_date: todayIso(), test_cylinder_count: 0 }),
    columns: [
      'pour_date',
      'location',
      'mix_design',
      'volume_m3',
      'strength_mpa',
      'slump_mm',
      'air_pct',
      'temp_c',
      'ticket_number',
      'seven_day_strength',
      'twenty_eight_day_strength',
      'test_cylinder_count',
    ],
    click: (pour, list) => list.edit(pour),
    texts: { ...TEXTS, add: 'New Concrete Record', empty: 'No pour records yet.' },
  },
);

const Welds = register(
  { list: api.getWeldLogs, save: api.saveWeldLog, remove: api.deleteWeldLog },
  {
    title: 'Weld Log',
    line: 'Weld Log (AWS / CSA W59 traceability)',
    fields: [
      date('weld_date', 'Weld date', { short: 'Date' }),
      text('joint_id', 'Joint ID', { short: 'Joint', required: 'Joint ID required', placeholder: 'W-101-A' }),
      text('location', 'Location'),
      text('welder_name', 'Welder name', { short: 'Welder' }),
      text('welder_stamp', 'Stamp #', { short: 'Stamp' }),
      text('wps', 'WPS', { placeholder: 'Procedure spec #' }),
      text('electrode', 'Electrode', { placeholder: 'E7018, ER70S-6' }),
      text('position', 'Position', { short: 'Pos', placeholder: '1G, 2F, 6G…' }),
      text('ndt_method', 'NDT method', { short: 'NDT', placeholder: 'VT/UT/RT/MT' }),
      text('ndt_result', 'NDT result', { short: 'Result' }),
      choice('accepted', 'Accepted', choices({ 0: 'Pending / Rejected', 1: 'Accepted' })),
      text('notes', 'Notes', { rows: 2 }),
    ],
    blank: () => ({ weld_date: todayIso(), accepted: 0 }),
    columns: [
      'weld_date',
      'joint_id',
      'location',
      'welder_name',
      'welder_stamp',
      'wps',
      'electrode',
      'position',
      'ndt_method',
      'ndt_result',
      ACCEPTED,
    ],
    click: (weld, list) => list.edit(weld),
    texts: { ...TEXTS, add: 'New Weld Record', empty: 'No weld records yet.' },
  },
);

const Embeds = register(
  { list: api.getEmbedLogs, save: api.saveEmbedLog, remove: api.deleteEmbedLog },
  {
    title: 'Embed Survey',
    line: 'Embed Survey Log',
    fields: [
      date('installed_date', 'Installed date', { short: 'Date' }),
      text('embed_tag', 'Embed tag', { short: 'Tag', required: 'Embed tag required', placeholder: 'E-101' }),
      text('embed_type', 'Type', { placeholder: 'Anchor plate, J-bolt, sleeve' }),
      text('installer', 'Installer'),
      text('location', 'Location'),
      text('elevation', 'Elevation', { short: 'Elev' }),
      number('survey_x', 'Survey X', { short: 'X', ...measure }),
      number('survey_y', 'Survey Y', { short: 'Y', ...measure }),
      number('survey_z', 'Survey Z', { short: 'Z', ...measure }),
      number('tolerance_mm', 'Tolerance mm', { short: 'Tol mm', ...measure }),
      choice('accepted', 'Accepted', choices({ 0: 'Pending / Out of tolerance', 1: 'Accepted' })),
      text('notes', 'Notes', { rows: 2 }),
    ],
    blank: () => ({ installed_date: todayIso(), accepted: 0 }),
    columns: [
      'installed_date',
      'embed_tag',
      'embed_type',
      'location',
      'elevation',
      'survey_x',
      'survey_y',
      'survey_z',
      'tolerance_mm',
      'installer',
      ACCEPTED,
    ],
    click: (embed, list) => list.edit(embed),
    texts: { ...TEXTS, add: 'New Embed Record', empty: 'No embed records yet.' },
  },
);

export default recordScreen({
  title: 'Specialty Logs',
  line: 'Concrete pour records · Weld traceability · Embed survey log — self-perform contractor compliance',
  tabs: [Pours, Welds, Embeds],
  counts: true,
});
