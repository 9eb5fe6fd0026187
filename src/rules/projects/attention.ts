import type { AttentionItems } from '../../contract/projects.ts';
import { claimDueDate, type DatedClaim } from '../billing/claim-dates.ts';
import { claimOwed, type SettledDocument } from '../billing/settlement.ts';
import { deadlineBands, dueBand } from '../law/deadlines.ts';
import { isPeriodOver } from '../law/jurisdictions.ts';
import { addDaysIso, daysBetween, daysUntil } from '../values/dates.ts';
import { isApprovedCo, isClosedLien, isLiveClaim, isOutgoingClaim, signedByType } from '../values/statuses.ts';
import { groupBy, normalized, type Stored, strictNum, textOf } from '../values/values.ts';

type Text = string | null;

interface OfProject {
  project_id: number | null;
}
export interface AttentionClaim extends OfProject, DatedClaim, SettledDocument {
  claim_number?: number | null;
  role?: Stored;
  paid_date?: Text;
  period_end?: Text;
  /** Receipts and credit notes recorded against it. */
  settled?: Stored;
}

export interface AttentionRecords {
  /** Records of other projects are ignored. */
  projects?: readonly { id: number; name: Text; province: Text; status: Text }[];
  claims?: readonly AttentionClaim[];
  liens?: readonly (OfProject & { claimant: Text; status: Text; expiry_date: Text; resolved_date: Text; amount: Stored })[];
  holdbackReleases?: readonly (OfProject & { holdback_amount: Stored; lien_expiry_date: Text; release_date: Text; status: Text })[];
  changeOrders?: readonly (OfProject & {
    co_number: Text;
    type?: Text;
    status: Text;
    approved_date: Text;
    total: Stored;
    co_value: Stored;
  })[];
  bankRecs?: readonly (OfProject & { statement_date: Text; status: Text })[];
}

const BANK_REC_MAX_AGE_DAYS = 35;

/** The calendar day that a text begins with. */
const day = (value: Stored): string | null => /^\d{4}-\d\d-\d\d/.exec(textOf(value))?.[0] ?? null;
const latest = (days: (string | null)[]): string | null => days.reduce((last, day) => ((day ?? '') > (last ?? '') ? day : last), null);
const projectOf = (record: OfProject) => record.project_id;
const byDays = (a: { days: number }, b: { days: number }) => a.days - b.days;

/** The last day of the work that a claim bills. */
const billedThrough = (claim: AttentionClaim) => day(claim.period_end) ?? day(claim.invoice_date) ?? day(claim.submitted_date);
/** Earlier versions kept the paid date of a claim that went back to approved because its receipt was deleted. */
const hasPaidDate = (claim: AttentionClaim) => Boolean(claim.paid_date) && normalized(claim.status) !== 'approved';
const isPaid = (claim: AttentionClaim) =>
  normalized(claim.status) === 'paid' || hasPaidDate(claim) || (Boolean(claim.settled) && claimOwed(claim) === 0);

/** The amounts and deadlines that need attention today, across the portfolio. */
export function buildAttention(today: string, records: AttentionRecords): AttentionItems {
  const { projects = [], claims = [], liens = [], holdbackReleases = [], changeOrders = [], bankRecs = [] } = records;
  const live = new Map(projects.map(project => [project.id, project]));
  const isLive = ({ project_id: id }: OfProject) => id !== null && live.has(id);
  const named = ({ project_id: id }: OfProject) => ({ project_id: id!, project: live.get(id!)!.name || `Project ${id}` });

  const billed = claims.filter(claim => isLive(claim) && isOutgoingClaim(claim) && isLiveClaim(claim));

  const owed = billed
    .filter(claim => !isPaid(claim))
    .flatMap(claim => {
      const due = claimDueDate(claim, live.get(claim.project_id!)!.province || 'ON');
      if (!due || dueBand(due, today, deadlineBands.ownerPayments) === 'later') return [];
      return { ...named(claim), claim: claim.claim_number ?? null, amount: claimOwed(claim), due, days: daysUntil(due, today)! };
    })
    .sort(byDays);

  const liensExpiring = liens
    .filter(lien => isLive(lien) && !isClosedLien(lien) && !lien.resolved_date)
    .flatMap(lien => {
      const expiry = day(lien.expiry_date);
      if (!expiry || dueBand(expiry, today, deadlineBands.attentionLiens) === 'later') return [];
      return { ...named(lien), claimant: lien.claimant, amount: strictNum(lien.amount), expiry, days: daysUntil(expiry, today)! };
    })
    .sort(byDays);

  const holdbackReady = holdbackReleases
    .filter(release => isLive(release) && (normalized(release.status) || 'pending') === 'pending' && !release.release_date)
    .flatMap(release => {
      const end = day(release.lien_expiry_date);
      return isPeriodOver(end, today)
        ? { ...named(release), amount: strictNum(release.holdback_amount), eligibleSince: addDaysIso(end, 1)! }
        : [];
    });

  const lastBilled = new Map([...groupBy(billed, projectOf)].map(([project, own]) => [project, latest(own.map(billedThrough))]));
  const unbilledCOs = changeOrders
    .filter(order => isLive(order) && isApprovedCo(order))
    .flatMap(order => {
      const approved = day(order.approved_date);
      const amount = signedByType(order.type, strictNum(order.total) || strictNum(order.co_value));
      if (!approved || amount === 0 || approved <= (lastBilled.get(order.project_id) ?? '')) return [];
      return { ...named(order), co: order.co_number, amount, approved };
    });

  const completed = groupBy(
    bankRecs.filter(rec => normalized(rec.status) === 'completed'),
    projectOf,
  );
  const bankRecOverdue = [...groupBy(billed.filter(isPaid), projectOf).keys()]
    .filter(project => normalized(live.get(project!)!.status) === 'active')
    .flatMap(project => {
      const lastReconciled = latest((completed.get(project) ?? []).map(rec => day(rec.statement_date)));
      const days = daysBetween(lastReconciled, today);
      return days !== null && days <= BANK_REC_MAX_AGE_DAYS ? [] : { ...named({ project_id: project }), lastReconciled, days };
    });

  return {
    ownerOverdue: owed.filter(claim => claim.days < 0),
    ownerDueSoon: owed.filter(claim => claim.days >= 0),
    liensExpiring,
    holdbackReady,
    unbilledCOs,
    bankRecOverdue,
  };
}
