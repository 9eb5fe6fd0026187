import { setImmediate } from 'node:timers/promises';
import type { Handlers } from '../../contract/operation.ts';
import type { ReportBundle, reports } from '../../contract/reports.ts';
import { acceptedEstimate } from '../../rules/estimating/tree.ts';
import { SQL_COST_ACTUAL } from '../../rules/values/statuses.ts';
import type { TableName } from '../../schema/tables.ts';
import { row, rowById, rows } from '../core/database.ts';
import { errorText } from '../core/errors.ts';
import { actualCostsByLine } from '../cost/budget.ts';
import { loadEstimateTree } from '../estimating/tree.ts';
import { readSettings, SECRET_KEYS } from '../settings/store.ts';
import { costsByMonth, uncostedBillsOf } from './costs.ts';

type Lists = Omit<
  ReportBundle,
  'project' | 'settings' | 'estimate' | 'holdback' | 'actualCostsByLine' | 'costsByMonth' | 'uncostedBills' | 'unread'
>;

const list = (table: TableName, order = 'id', fields = '*') => `select ${fields} from ${table} where project_id = ? order by ${order}`;

/** The query of each list of the bundle, over the project's id. */
const LISTS: Record<keyof Lists, string> = {
  estimates: list('estimates', 'datetime(updated_at) desc, id desc'),
  budget: list('masterformat_budget', 'scope, division_id'),
  costEntries: list('cost_entries', 'entry_date desc'),
  changeOrders: list('change_orders', 'co_number'),
  scopeChanges: list('scope_changes', 'identified_date desc'),
  evmSnapshots: list('evm_snapshots', 'snapshot_date'),
  scheduleTasks: list('schedule_tasks', 'start_date'),
  rfis: list('rfis', 'rfi_number'),
  submittals: list('submittals', 'submittal_number'),
  sov: list('schedule_of_values', 'division_id'),
  invoicesAP: list('invoices', 'invoice_date desc'),
  progressClaims: list('progress_claims', 'claim_number desc'),
  payments: list('payments'),
  creditNotes: list('credit_notes'),
  subs: 'select s.*, v.name as vendor_name from subcontractors s left join vendors v on v.id = s.vendor_id where s.project_id = ?',
  pos: list('purchase_orders', 'issue_date desc'),
  risks: list('risks', 'risk_score desc'),
  safety: list('safety_incidents', 'date desc'),
  ncrs: list('ncrs', 'id desc'),
  deficiencies: list('deficiency_items', 'identified_date desc'),
  dailyReports: list('daily_reports', 'report_date desc limit 30', 'id, report_date, weather'),
  // The meetings screen stores `type`; older rows have only `meeting_type`.
  meetings: list('meeting_minutes', 'date desc limit 20', `id, date, coalesce(nullif(type, ''), meeting_type) as meeting_type, attendees`),
  holdbackReleases: list('holdback_releases', 'release_date desc'),
  cashflow: list('cashflow_forecast', 'period'),
  docs: list('documents', 'id desc limit 50', 'id, title, category, folder'),
  // A photo taken in the program is stored in place of its path, and weighs megabytes.
  sitePhotos: list(
    'site_photos',
    'taken_at desc limit 8',
    'id, case when octet_length(photo_path) < 4096 then photo_path end as photo_path, taken_at, scope, phase, notes',
  ),
  sustainability: list('sustainability_entries'),
  leedCredits: list('leed_credits'),
  topVendors: `select vendor as name, total(amount) as total, count(*) as "rows" from cost_entries
               where project_id = ? and vendor <> '' and ${SQL_COST_ACTUAL} group by vendor order by total desc limit 10`,
  weatherDays: list('weather_days', 'weather_date desc limit 30'),
};

const publicSettings = () => Object.fromEntries(Object.entries(readSettings()).filter(([key]) => !SECRET_KEYS.includes(key)));

export const reportBundle: Handlers<typeof reports> = {
  async getProjectReportBundle(id, options) {
    const project = rowById('projects', id);
    if (!project) return null;
    const unread: string[] = [];

    /** A failing query does not fail the others. Other calls can run between two queries. */
    async function member<Value>(name: string, read: () => Value, fallback: Value): Promise<Value> {
      await setImmediate();
      try {
        return read();
      } catch (error) {
        console.warn(`[report-bundle] ${name}: ${errorText(error)}`);
        unread.push(name);
        return fallback;
      }
    }

    const found: Record<string, unknown[]> = {};
    for (const [name, sql] of Object.entries(LISTS)) {
      const isLeftOut = options?.sumsOnly && (name === 'costEntries' || name === 'invoicesAP');
      found[name] = isLeftOut ? [] : await member(name, () => rows(sql, id), []);
    }
    const lists = found as Lists;
    const primary = acceptedEstimate(lists.estimates);
    return {
      project,
      settings: await member('settings', publicSettings, {}),
      estimate: primary ? await member('estimate', () => loadEstimateTree(primary.id), null) : null,
      ...lists,
      holdback: await member('holdback', () => row<ReportBundle['holdback']>(list('holdback_summary'), id) ?? null, null),
      actualCostsByLine: await member('actualCostsByLine', () => actualCostsByLine(id), []),
      costsByMonth: await member('costsByMonth', () => costsByMonth(id), []),
      uncostedBills: await member('uncostedBills', () => uncostedBillsOf(id), []),
      unread,
    };
  },
};
