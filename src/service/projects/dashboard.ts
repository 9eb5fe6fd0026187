import type { Handlers } from '../../contract/operation.ts';
import type { DashboardSummary, projects } from '../../contract/projects.ts';
import { type AttentionRecords, type BilledClaim, buildAttention } from '../../rules/attention.ts';
import { claimOwed } from '../../rules/claims.ts';
import { addDaysIso, toIsoDate } from '../../rules/dates.ts';
import { deadlineBands } from '../../rules/deadlines.ts';
import { holdbackReceivable } from '../../rules/holdback.ts';
import { sumMoney } from '../../rules/money.ts';
import { actualCostByMonth, lastMonths, revenueByMonth } from '../../rules/months.ts';
import { inPortfolio, isLiveClaim, isOutgoingClaim, SQL_CO_APPROVED, sqlConditions } from '../../rules/statuses.ts';
import { num, word } from '../../rules/values.ts';
import { rows, value } from '../database.ts';
import { errorText } from '../errors.ts';

const BILLS_DUE_WITHIN_DAYS = 14;

interface Claim extends BilledClaim {
  id: number;
  gross_amount: number | null;
  tax_amount: number | null;
  holdback_amount: number | null;
}

/** What the company billed, each claim with what was received or credited on it. */
function billedClaims(): Claim[] {
  const settled = new Map(
    rows<{ claim_id: number; amount: number }>(`
      select claim_id, total(amount) as amount from (
        select claim_id, amount from payments where claim_id is not null
        union all select claim_id, coalesce(amount, 0) + coalesce(tax_amount, 0) from credit_notes where claim_id is not null
      ) group by claim_id`).map(one => [one.claim_id, one.amount]),
  );
  const claims = rows<Claim>(`
    select id, project_id, claim_number, status, role, claim_date, invoice_date, submitted_date, due_date, terms_days, paid_date,
      period_end, gross_amount, tax_amount, holdback_amount, net_amount from progress_claims`).filter(isOutgoingClaim);
  for (const claim of claims) claim.settled = settled.get(claim.id);
  return claims;
}

/** Bills of vendors that still have to be paid, the most urgent first. */
const unpaidBills = (until: string) =>
  rows<DashboardSummary['upcomingAP'][number]>(
    `select i.*, p.name as project_name from invoices i left join projects p on p.id = i.project_id
     where i.due_date <> '' and i.due_date <= ? and lower(trim(coalesce(i.status, ''))) not in ('', 'paid') and ${sqlConditions('i').SQL_BILL_LIVE}
     order by i.due_date`,
    until,
  );

const withProject = (table: string) => `select r.*, p.name as project_name from ${table} r left join projects p on p.id = r.project_id`;
const expiring = <Row>(table: string, today: string, last: string) =>
  rows<Row>(`${withProject(table)} where r.expiry_date between ? and ? order by r.expiry_date limit 20`, today, last);

/** A list that cannot be read leaves the others standing. */
function readable<Row>(sql: string): Row[] {
  try {
    return rows<Row>(sql);
  } catch (error) {
    console.warn(`[dashboard] attention: ${errorText(error)}`);
    return [];
  }
}

function attentionOf(today: string, records: Pick<AttentionRecords, 'projects' | 'claims'>): DashboardSummary['attention'] {
  try {
    return buildAttention(today, {
      ...records,
      liens: readable('select project_id, claimant, status, expiry_date, resolved_date, amount from liens'),
      holdbackReleases: readable('select project_id, holdback_amount, lien_expiry_date, release_date, status from lien_holdback_releases'),
      changeOrders: readable(
        `select project_id, co_number, type, status, approved_date, total, co_value from change_orders where ${SQL_CO_APPROVED}`,
      ),
      bankRecs: readable("select project_id, statement_date, status from bank_reconciliations where status = 'completed'"),
    });
  } catch (error) {
    console.warn(`[dashboard] attention: ${errorText(error)}`);
    return null;
  }
}

function getDashboardSummary(): DashboardSummary {
  const now = new Date();
  const today = toIsoDate(now);
  const papersUntil = addDaysIso(today, deadlineBands.attentionPapers.soon)!;
  const months = lastMonths(6, now);

  const all = rows<{ id: number; name: string; province: string | null; status: string | null; is_demo: number; contract_value: number }>(
    'select id, name, province, status, is_demo, contract_value from projects',
  );
  const portfolio = all.filter(inPortfolio);
  const own = new Set(all.filter(project => !project.is_demo).map(project => project.id));
  const claims = billedClaims();
  const bills = unpaidBills(addDaysIso(today, BILLS_DUE_WITHIN_DAYS)!);
  const overdue = bills.filter(bill => bill.due_date! < today);
  // One row for each kind of entry and month is all that the sums need.
  const costs = rows<{ entry_date: string; status: string | null; category: string | null; amount: number }>(
    `select substr(entry_date, 1, 7) as entry_date, status, category, total(amount) as amount from cost_entries
     where entry_date >= ? and project_id not in (select id from projects where is_demo = 1) group by 1, 2, 3`,
    months[0]!.key,
  );

  return {
    portfolioValue: sumMoney(portfolio.map(project => num(project.contract_value))),
    activeCount: portfolio.filter(project => word(project.status) === 'active').length,
    totalProjects: portfolio.length,
    holdbackOutstanding: holdbackReceivable(claims, rows('select sub_id, amount from holdback_releases')),
    arOutstanding: sumMoney(claims.filter(claim => isLiveClaim(claim) && word(claim.status) !== 'paid').map(claimOwed)),
    overdueAP: overdue.length,
    openCOs: value<number>(
      `select count(*) from change_orders where lower(trim(coalesce(status, ''))) not in ('', 'approved', 'rejected')`,
    )!,
    openRFIs: value<number>(`select count(*) from rfis where coalesce(status, '') <> '' and ${sqlConditions().SQL_RFI_OPEN}`)!,
    recentClaims: rows(
      `select c.*, p.name as project_name, p.colour_code from progress_claims c left join projects p on p.id = c.project_id
       order by coalesce(c.invoice_date, c.submitted_date) desc, c.claim_number desc limit 5`,
    ),
    overdueAPList: overdue.slice(0, 10),
    upcomingAP: bills.slice(overdue.length).slice(0, 10),
    expiringBonds: expiring('insurance_bonds', today, papersUntil),
    expiringPermits: expiring('permits', today, papersUntil),
    expiringVendorIns: rows(
      `select id, name as company_name, insurance_expiry from vendors where insurance_expiry between ? and ?
       order by insurance_expiry limit 20`,
      today,
      papersUntil,
    ),
    attention: attentionOf(today, { projects: portfolio, claims }),
    trend: {
      revenue: revenueByMonth(
        claims.filter(claim => own.has(claim.project_id ?? 0)),
        months,
      ),
      costs: actualCostByMonth(costs, months),
    },
  };
}

export const dashboard: Handlers<typeof projects, 'getDashboardSummary'> = { getDashboardSummary };
