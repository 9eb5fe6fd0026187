import type { Handlers } from '../../contract/operation.ts';
import type { HealthRating, HealthScore, PortfolioRow, Project, projects } from '../../contract/projects.ts';
import { addDaysIso, todayIso } from '../../rules/values/dates.ts';
import { SQL_CO_APPROVED, SQL_CO_SIGNED, SQL_COST_ACTUAL } from '../../rules/values/statuses.ts';
import { normalized, num } from '../../rules/values/values.ts';
import { isDatabaseOpen, row, rows, run, value } from '../core/database.ts';
import { INDEXED_ACTUAL_COSTS } from '../cost/budget.ts';

const ORDER = ['active', 'planning', 'tender', 'on-hold', 'completed'];
function rank(status: string | null): number {
  const index = ORDER.indexOf(normalized(status));
  return index < 0 ? ORDER.length : index;
}

const within = (lowest: number, highest: number, score: number) => Math.min(highest, Math.max(lowest, score));

/** Live counts beside every project. Each figure is one pass over its table, however many projects there are. */
function portfolioStats(): PortfolioRow[] {
  const stats = rows<PortfolioRow>(`
    select p.*, coalesce(b.total, 0) as budget_total, coalesce(b.spent, 0) as budget_spent,
      case when b.total > 0 then cast(round(b.spent / b.total * 100) as integer) else 0 end as budget_pct,
      coalesce(r.open, 0) as open_rfis, coalesce(c.open, 0) as open_cos, coalesce(s.open, 0) as open_safety, e.last as last_cost_date
    from projects p
    left join (select project_id, sum(original_budget) as total, sum(actual_cost) as spent from masterformat_budget group by project_id) b on b.project_id = p.id
    left join (select project_id, count(*) as open from rfis where lower(status) = 'open' group by project_id) r on r.project_id = p.id
    left join (select project_id, count(*) as open from change_orders where lower(status) in ('pending', 'submitted', 'draft') group by project_id) c on c.project_id = p.id
    left join (select project_id, count(*) as open from safety_incidents where lower(coalesce(status, '')) not in ('closed', 'resolved') group by project_id) s on s.project_id = p.id
    left join (select project_id, max(entry_date) as last from cost_entries group by project_id) e on e.project_id = p.id
    order by p.updated_at desc`);
  return stats.sort((a, b) => rank(a.status) - rank(b.status));
}

function rating(cpi: number, budgetUsed: number, progress: number, overdueRFIs: number, overdueTasks: number): HealthRating['health'] {
  if (cpi < 0.7 || (budgetUsed > 0.9 && progress < 0.5) || overdueRFIs > 5) return 'critical';
  if (cpi < 0.85 || budgetUsed > 0.8 || overdueRFIs > 2 || overdueTasks > 3) return 'at-risk';
  return 'on-track';
}

function computeHealth(id: number): HealthRating {
  const project = row<Pick<Project, 'status' | 'progress'>>('select status, progress from projects where id = ?', id);
  if (!project) throw new Error('Project not found');
  const today = todayIso();
  const budget = row<{ total: number; spent: number }>(
    'select total(original_budget) as total, total(actual_cost) as spent from masterformat_budget where project_id = ?',
    id,
  )!;
  const earned = row<{ cpi: number | null; spi: number | null }>(
    'select cpi, spi from evm_snapshots where project_id = ? order by snapshot_date desc, id desc limit 1',
    id,
  );
  const overdueRFIs = value<number>(
    "select count(*) from rfis where project_id = ? and status = 'open' and due_date <> '' and due_date < ?",
    id,
    today,
  )!;
  const overdueTasks = value<number>(
    `select count(*) from schedule_tasks where project_id = ? and pct_complete < 100 and end_date <> '' and end_date < ?
     and milestone = 0 and summary = 0 and inactive = 0`,
    id,
    today,
  )!;
  const budgetUsed = budget.total > 0 ? budget.spent / budget.total : 0;
  const cpi = num(earned?.cpi, 1);
  const health = rating(cpi, budgetUsed, Number(project.progress ?? 0) / 100, overdueRFIs, overdueTasks);
  if (normalized(project.status) === 'active') run("update projects set health = ?, updated_at = datetime('now') where id = ?", health, id);
  return { id, health, cpi, spi: num(earned?.spi, 1), budgetPct: Math.round(budgetUsed * 100), overdueRFIs, overdueTasks };
}

interface Measured extends Pick<Project, 'id' | 'name' | 'health' | 'progress' | 'budget' | 'contract_value'> {
  spent: number;
  incidents: number;
  ncrs: number;
  changes: number;
  recent_documents: number;
}

/** In percent. */
const WEIGHTS = { scheduleScore: 30, budgetScore: 30, safetyScore: 15, qualityScore: 10, coScore: 10, docsScore: 5 };

function scoreOf(project: Measured): HealthScore {
  const budget = Number(project.budget);
  const contract = Number(project.contract_value);
  const overrun = Math.max(0, (project.spent - budget) / budget);
  const changesAboveUsual = Math.max(0, project.changes / contract - 0.05);
  const scores = {
    scheduleScore: Math.min(100, (Number(project.progress) || 50) + 15),
    budgetScore: budget > 0 ? within(0, 100, 100 - 200 * overrun) : 75,
    safetyScore: Math.max(0, 100 - 20 * project.incidents),
    qualityScore: Math.max(0, 100 - 25 * project.ncrs),
    coScore: contract > 0 ? within(0, 100, 100 - 500 * changesAboveUsual) : 100,
    docsScore: project.recent_documents ? 100 : 50,
  };
  const weighed = Object.entries(WEIGHTS).map(([score, percent]) => scores[score as keyof typeof WEIGHTS] * percent);
  const overall = Math.round(weighed.reduce((sum, part) => sum + part) / 100);
  return { id: project.id, name: project.name, health: project.health, overall, ...scores };
}

function healthScores(): HealthScore[] {
  if (!isDatabaseOpen()) return [];
  const sum = (expression: string, table: string, condition: string) =>
    `(select ${expression} from ${table} where project_id = p.id and ${condition})`;
  const measured = rows<Measured>(
    `select p.id, p.name, p.health, p.progress, p.budget, p.contract_value,
       ${sum('total(amount)', INDEXED_ACTUAL_COSTS, SQL_COST_ACTUAL)} as spent,
       ${sum('count(*)', 'safety_incidents', "status not in ('closed', 'resolved')")} as incidents,
       ${sum('count(*)', 'ncrs', "status <> 'closed'")} as ncrs,
       ${sum(`total(${SQL_CO_SIGNED})`, 'change_orders', SQL_CO_APPROVED)} as changes,
       exists ${sum('1', 'documents', '(uploaded_at >= @recent or issued_date >= @recent)')} as recent_documents
     from projects p where lower(p.status) <> 'completed' and p.is_demo = 0 order by p.name`,
    { recent: addDaysIso(todayIso(), -14) },
  );
  return measured.map(scoreOf);
}

export const projectHealth: Handlers<typeof projects, 'getPortfolioStats' | 'computeHealth' | 'getHealthScores'> = {
  getPortfolioStats: portfolioStats,
  computeHealth,
  getHealthScores: healthScores,
};
