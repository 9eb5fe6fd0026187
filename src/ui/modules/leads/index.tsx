import { Download, Trash2 } from 'lucide-react';
import { mediumDate } from '../../../rules/values/dates.ts';
import { plural } from '../../../rules/values/text.ts';
import { api } from '../../api.ts';
import { ActionButton, choice, date, downloadFile, money, number, register, text } from '../../kit/index.ts';
import { LeadBoard, StageBadge } from './board.tsx';
import { BLANK_LEAD, LEAD_PROJECT_TYPES, LEAD_SOURCES, LEAD_STAGES } from './choices.ts';
import { LeadEditor } from './lead-editor.tsx';
import { isDecided, leadMoney, leadsCsv, pipelineFigures, weightedValue } from './rules.ts';
import './leads.css';

const blankForZero = (value: unknown) => (value ? String(value) : '');

export default register(
  { list: api.getLeads, save: api.saveLead, remove: api.deleteLead },
  {
    title: 'Lead Pipeline',
    line: 'CRM & Opportunity Tracker',
    parent: null,
    fields: [
      text('company_name', 'Company', { required: true }),
      text('contact_name', 'Contact Name', { short: 'Contact' }),
      text('contact_email', 'Email', { type: 'email' }),
      text('contact_phone', 'Phone', { type: 'tel' }),
      choice('stage', 'Stage', LEAD_STAGES),
      choice('source', 'Lead Source', LEAD_SOURCES, { short: 'Source' }),
      money('estimated_value', 'Est. Value ($)', { short: 'Est. Value', empty: 0, write: blankForZero }),
      number('probability', 'Probability (%)', { whole: true, empty: 0, write: blankForZero }),
      choice('project_type', 'Project Type', LEAD_PROJECT_TYPES),
      text('location', 'Location'),
      date('bid_due_date', 'Bid Due Date', { short: 'Bid Due' }),
      date('expected_close_date', 'Expected Close'),
      date('last_contact_date', 'Last Contact'),
      date('next_follow_up', 'Next Follow-up', { short: 'Follow Up' }),
      text('assigned_to', 'Assigned To', { short: 'Assigned' }),
      text('notes', 'Notes', { rows: 3 }),
      text('won_lost_reason', 'Won / Lost Reason', { rows: 2, when: isDecided }),
    ],
    blank: BLANK_LEAD,
    host: LeadEditor,
    footer: (form, list) =>
      form.before &&
      !form.readOnly && (
        <ActionButton
          tone="danger"
          label="Delete"
          icon={<Trash2 />}
          run={async () => {
            if ((await list.remove(form.before!)).ok) await form.close({ discard: true });
          }}
        />
      ),
    columns: [
      'company_name',
      'contact_name',
      'source',
      { key: 'stage', show: lead => <StageBadge stage={lead.stage} /> },
      { key: 'estimated_value', as: leadMoney },
      { label: 'Weighted', value: weightedValue, as: leadMoney, align: 'right' },
      { key: 'bid_due_date', as: mediumDate },
      { key: 'next_follow_up', as: mediumDate },
      'assigned_to',
    ],
    click: (lead, list) => list.edit(lead),
    figures: ({ rows }) => pipelineFigures(rows, new Date()),
    search: ['company_name', 'contact_name', 'location'],
    filters: { stage: 'All Stages', source: 'All Sources' },
    count: ({ shown }) => plural(shown.length, 'lead'),
    views: { Kanban: list => <LeadBoard leads={list.context.shown} onOpen={list.edit} />, List: 'table' },
    buttons: [
      {
        label: 'CSV',
        icon: <Download />,
        reads: true,
        run: (_shown, list) => downloadFile(leadsCsv(list.inOrder(list.context.rows)), 'lead-pipeline.csv', 'text/csv;charset=utf-8;'),
      },
    ],
    texts: {
      add: 'New Lead',
      addFirst: 'Add First Lead',
      search: 'Search company / contact…',
      clear: 'Clear filters',
      added: 'Lead saved',
      updated: 'Lead saved',
      notSaved: 'Could not save lead',
      deleted: '',
      notDeleted: 'Failed to delete lead',
      empty: 'No leads yet',
      remove: ({ company_name }) => ({
        title: 'Delete this lead?',
        message: company_name
          ? `"${company_name}" will be removed from the pipeline. This cannot be undone.`
          : 'This lead will be removed. This cannot be undone.',
        danger: true,
      }),
    },
  },
);
