import type { Answer, Id } from '../../../../contract/operation.ts';
import { coValue } from '../../../../rules/changes/change-orders.ts';
import { tradeOf } from '../../../../rules/projects/projects.ts';
import { budgetWithChanges } from '../../../../rules/reports/wip.ts';
import { api } from '../../../api.ts';
import type { FieldType, ReportField } from './rules.ts';

interface DataSource {
  key: string;
  label: string;
  /** Reads the records of the active project, not of the company. */
  scoped: boolean;
  load: (project: Id) => Promise<Answer<object[]>>;
  fields: ReportField[];
}

/** Deductions are negative, as in every other report. */
async function changeOrdersWithSign(project: Id) {
  const answer = await api.getChangeOrders(project);
  return answer.success ? { ...answer, data: answer.data.map(change => ({ ...change, co_value: coValue(change) })) } : answer;
}

/** Trade and budget are those of the portfolio: most projects have their budget in budget lines and none of their own. */
async function projectsOfPortfolio() {
  const [answer, aggregates] = await Promise.all([api.getProjects(), api.getProjectFinancialAggregates()]);
  if (!answer.success) return answer;
  if (!aggregates.success) return aggregates;
  const shown = answer.data.map(project => ({
    ...project,
    type: tradeOf(project),
    budget: budgetWithChanges(project, aggregates.data[project.id]),
  }));
  return { ...answer, data: shown };
}

/** Saved reports name a field by its key. `columns` names the stored columns if they differ from the key. */
const fieldOf =
  (type: FieldType) =>
  (key: string, label: string, ...columns: string[]): ReportField => ({ key, label, type, columns: columns.length > 0 ? columns : [key] });

const text = fieldOf('text');
const number = fieldOf('number');
const currency = fieldOf('currency');
const percent = fieldOf('percent');
const date = fieldOf('date');
const datetime = fieldOf('datetime');

export const reportDataSources: DataSource[] = [
  {
    key: 'projects',
    label: 'Projects',
    scoped: false,
    load: projectsOfPortfolio,
    fields: [
      text('name', 'Project Name'),
      text('client', 'Client', 'client', 'client_name'),
      text('location', 'Location'),
      text('type', 'Type'),
      text('province', 'Province'),
      text('status', 'Status'),
      text('health', 'Health'),
      currency('contract_value', 'Contract Value'),
      currency('budget', 'Budget'),
      percent('progress', 'Progress %'),
      date('start_date', 'Start Date'),
      date('end_date', 'End Date'),
      datetime('created_at', 'Created'),
    ],
  },
  {
    key: 'cost_entries',
    label: 'Cost Entries',
    scoped: true,
    load: api.getCostEntries,
    fields: [
      date('date', 'Date', 'entry_date'),
      text('scope', 'Scope'),
      text('description', 'Description'),
      text('vendor', 'Vendor'),
      text('category', 'Category'),
      currency('amount', 'Amount'),
      text('invoice_number', 'Invoice #'),
      text('notes', 'Notes'),
    ],
  },
  {
    key: 'invoices',
    label: 'AP Invoices',
    scoped: true,
    load: api.getInvoices,
    fields: [
      text('invoice_number', 'Invoice #'),
      text('vendor', 'Vendor', 'vendor_name'),
      date('invoice_date', 'Invoice Date'),
      date('due_date', 'Due Date'),
      currency('amount', 'Amount'),
      text('status', 'Status'),
      text('description', 'Description'),
    ],
  },
  {
    key: 'change_orders',
    label: 'Change Orders',
    scoped: true,
    load: changeOrdersWithSign,
    fields: [
      text('co_number', 'CO #'),
      text('title', 'Title', 'description'),
      currency('amount', 'Amount', 'co_value'),
      text('status', 'Status'),
      date('date_submitted', 'Date Submitted', 'submitted_date'),
      date('date_approved', 'Date Approved', 'approved_date'),
      text('reason', 'Reason', 'category'),
    ],
  },
  {
    key: 'rfis',
    label: 'RFIs',
    scoped: true,
    load: api.getRFIs,
    fields: [
      text('rfi_number', 'RFI #'),
      text('subject', 'Subject'),
      text('status', 'Status'),
      text('priority', 'Priority'),
      date('date_sent', 'Date Sent', 'submitted_date'),
      date('date_required', 'Date Required', 'due_date'),
      date('date_answered', 'Date Answered', 'responded_date'),
      text('assigned_to', 'Assigned To', 'submitted_to', 'assigned_to'),
    ],
  },
  {
    key: 'safety_incidents',
    label: 'Safety Incidents',
    scoped: true,
    load: api.getSafetyIncidents,
    fields: [
      date('date', 'Date'),
      text('type', 'Type', 'incident_type'),
      text('severity', 'Severity'),
      text('description', 'Description'),
      text('reported_by', 'Reported By'),
      text('corrective_action', 'Corrective Action'),
    ],
  },
  {
    key: 'workforce',
    label: 'Workforce Schedule',
    scoped: false,
    load: () => api.getWorkforceSchedules(),
    fields: [
      date('shift_date', 'Date'),
      text('worker_name', 'Worker'),
      text('trade', 'Trade'),
      text('shift_start', 'Start'),
      text('shift_end', 'End'),
      number('hours', 'Hours'),
      text('location', 'Location'),
      text('supervisor', 'Supervisor'),
      text('status', 'Status'),
    ],
  },
  {
    key: 'equipment',
    label: 'Equipment Register',
    scoped: false,
    load: () => api.getEquipment(),
    fields: [
      text('asset_number', 'Asset #'),
      text('name', 'Name'),
      text('type', 'Type'),
      text('make', 'Make'),
      text('model', 'Model'),
      text('status', 'Status'),
      text('location', 'Location'),
      currency('purchase_cost', 'Purchase Cost'),
      currency('current_value', 'Current Value'),
      currency('hourly_rate', 'Hourly Rate'),
      number('engine_hours', 'Engine Hrs'),
      date('next_service_date', 'Next Service'),
    ],
  },
  {
    key: 'leads',
    label: 'Lead Pipeline',
    scoped: false,
    load: () => api.getLeads(),
    fields: [
      text('company_name', 'Company'),
      text('contact_name', 'Contact'),
      text('stage', 'Stage'),
      text('source', 'Source'),
      currency('estimated_value', 'Est. Value'),
      percent('probability', 'Probability %'),
      text('project_type', 'Project Type'),
      date('bid_due_date', 'Bid Due'),
      date('expected_close_date', 'Expected Close'),
      text('assigned_to', 'Assigned To'),
    ],
  },
  {
    key: 'subcontractors',
    label: 'Subcontractors',
    scoped: true,
    load: api.getSubcontractors,
    fields: [
      text('name', 'Name', 'company_name', 'vendor_name'),
      text('trade', 'Trade'),
      text('contact_name', 'Contact'),
      text('phone', 'Phone'),
      text('email', 'Email'),
      currency('contract_amount', 'Contract Amount', 'contract_value'),
      text('status', 'Status'),
    ],
  },
];
