import { hasPoorHealth } from '../../../../rules/projects/health.ts';
import { daysBetween, plainDate } from '../../../../rules/values/dates.ts';
import { plural } from '../../../../rules/values/text.ts';
import { countOf, normalized, num, type Stored, sumOf, wholePercent } from '../../../../rules/values/values.ts';
import { band } from '../../../kit/data/choices.ts';
import type { BudgetVarianceItem } from './budget-variance.ts';

interface RatedProject {
  name?: string;
  status?: Stored;
  health?: Stored;
  progress?: Stored;
  start_date?: string | null;
  end_date?: string | null;
}

export type RiskLevel = 'low' | 'medium' | 'high' | 'critical';

const factor = (name: string, points: number, detail: string) => ({ name, points, detail });
type ProjectRiskFactor = ReturnType<typeof factor>;

const HEALTH_FACTORS = new Map([
  ['critical', factor('Critical health status', 40, 'Project is marked Critical — immediate attention required.')],
  ['delayed', factor('Delayed health status', 35, 'Project is marked Delayed — behind schedule.')],
  ['at-risk', factor('At-risk health status', 25, 'Project is marked At Risk — schedule may slip.')],
]);

const ON_HOLD = factor('Project on hold', 10, 'Project is paused — resume date and impact on completion are uncertain.');
const NO_START = factor('No start date', 5, 'Start date has not been set — schedule tracking cannot begin.');
const NO_END = factor('No end date', 5, 'Completion date has not been set — schedule risk cannot be fully assessed.');

const LEVEL_WORDS: Record<RiskLevel, string> = { low: 'Low', medium: 'Moderate', high: 'High', critical: 'Critical' };

const isActive = (project: RatedProject) => normalized(project.status) === 'active';

function overdue(project: RatedProject, today: string): ProjectRiskFactor | undefined {
  const days = daysBetween(project.end_date, today) ?? 0;
  if (!isActive(project) || days <= 0) return undefined;
  return factor('Overdue', 30, `End date was ${plainDate(project.end_date)} — project is ${plural(days, 'day')} past completion.`);
}

function slippage(project: RatedProject, today: string): ProjectRiskFactor | undefined {
  const total = daysBetween(project.start_date, project.end_date) ?? 0;
  const elapsed = daysBetween(project.start_date, today) ?? 0;
  if (!isActive(project) || total <= 0 || elapsed <= 0) return undefined;
  const expected = Math.min(100, (elapsed * 100) / total);
  const gap = expected - num(project.progress);
  const [due, done, behind] = [expected, num(project.progress), gap].map(value => value.toFixed(0));
  if (gap >= 30) {
    return factor(
      'Severe schedule slippage',
      25,
      `Expected ${due}% complete based on elapsed time but project is only ${done}% done (${behind}% behind).`,
    );
  }
  return gap >= 15
    ? factor('Moderate schedule slippage', 15, `Expected ${due}% complete but currently at ${done}% (${behind}% behind).`)
    : undefined;
}

function overrun(items: readonly BudgetVarianceItem[]): ProjectRiskFactor | undefined {
  const budget = sumOf(items, item => item.budget);
  const percent = budget > 0 ? ((sumOf(items, item => item.actual) - budget) * 100) / budget : 0;
  if (percent >= 20) {
    return factor(
      'Significant budget overrun',
      15,
      `Cost-to-date exceeds budget by ${percent.toFixed(0)}% — financial pressure may impact schedule.`,
    );
  }
  return percent >= 10 ? factor('Budget overrun', 8, `Cost-to-date is ${percent.toFixed(0)}% over budget — monitor closely.`) : undefined;
}

/** A score from 0 to 100: fixed points for each factor that applies. `headline` is the first sentence of the summary. */
export function scoreScheduleRisk(project: RatedProject, items: readonly BudgetVarianceItem[], today: string) {
  const status = normalized(project.status);
  const factors = [
    HEALTH_FACTORS.get(normalized(project.health)),
    overdue(project, today),
    slippage(project, today),
    overrun(items),
    status === 'on-hold' && ON_HOLD,
    !project.start_date && status === 'planning' && NO_START,
    !project.end_date && ['active', 'planning'].includes(status) && NO_END,
  ]
    .filter(found => typeof found === 'object')
    .sort((a, b) => b.points - a.points);
  const score = Math.min(
    100,
    sumOf(factors, ({ points }) => points),
  );
  const level = band<RiskLevel>(
    score,
    [
      [60, 'critical'],
      [35, 'high'],
      [15, 'medium'],
    ],
    'low',
  );
  const [primary, ...others] = factors;
  const headline = primary ? `${LEVEL_WORDS[level]} schedule risk (score ${score}/100).` : 'No significant schedule risk factors detected.';
  const named = others.slice(0, 2).map(({ name }) => name.toLowerCase());
  const reasons = primary
    ? `Primary risk driver: ${primary.detail}${named.length > 0 ? ` Additionally: ${named.join('; ')}.` : ''}`
    : 'Project appears to be progressing normally.';
  return { score, level, headline, summary: `${headline} ${reasons}` };
}

function healthSentence(projects: readonly RatedProject[]): string {
  const share = wholePercent(
    countOf(projects, project => project.health === 'on-track'),
    projects.length,
  );
  if (share >= 80) return `Portfolio is in good shape — ${share}% of projects are on track.`;
  return share >= 60
    ? `Portfolio health is moderate — ${share}% of projects are on track, with ${countOf(projects, hasPoorHealth)} requiring attention.`
    : `Portfolio health needs attention — only ${share}% of projects are on track.`;
}

function levelSentence(ranked: readonly (RatedProject & { level: RiskLevel })[]): string | false {
  const critical = ranked.filter(({ level }) => level === 'critical');
  const high = countOf(ranked, ({ level }) => level === 'high');
  if (critical.length === 0)
    return high > 0 && `${plural(high, 'active project has', 'active projects have')} high schedule risk — review timelines and resources.`;
  const names = critical.slice(0, 2).map(({ name }) => `"${name}"`);
  const more = critical.length > 2 ? ` and ${critical.length - 2} more` : '';
  return `${plural(critical.length, 'project is', 'projects are')} at critical risk: ${names.join(', ')}${more}.`;
}

/** Every project scored without its costs, highest first, and what that says about the portfolio. */
export function summarisePortfolioRisk<Project extends RatedProject>(projects: readonly Project[], today: string) {
  const riskProjects = projects
    .map(project => ({ ...project, ...scoreScheduleRisk(project, [], today) }))
    .sort((a, b) => b.score - a.score);
  if (projects.length === 0) return { riskProjects, avgRiskScore: 0, insights: ['No projects in portfolio yet.'] };
  const avgRiskScore = sumOf(riskProjects, ({ score }) => score) / projects.length;
  const late = countOf(projects, project => overdue(project, today));
  const overall = band(
    avgRiskScore,
    [
      [40, 'elevated portfolio risk.'],
      [20, 'moderate overall risk.'],
    ],
    'overall risk is low.',
  );
  const insights = [
    healthSentence(projects),
    levelSentence(riskProjects),
    late > 0 && `${plural(late, 'active project is', 'active projects are')} past their completion date and still in progress.`,
    avgRiskScore > 0 && `Average portfolio risk score: ${avgRiskScore.toFixed(0)}/100 — ${overall}`,
  ].filter(sentence => sentence !== false);
  return { riskProjects, avgRiskScore, insights };
}
