import type { holdback } from '../../contract/holdback.ts';
import type { Handlers, Id } from '../../contract/operation.ts';
import type { LienWaiverOptions, wiring } from '../../contract/wiring.ts';
import { todayIso } from '../../rules/values/dates.ts';
import { formatLedgerCad, roundCents } from '../../rules/values/money.ts';
import { normalized, num } from '../../rules/values/values.ts';
import { existing, inTransaction, rowById, value } from '../core/database.ts';
import { upsert } from '../core/writer.ts';

/** The holdback screen and the release tracker keep their releases in two tables, whose ids overlap. */
function releaseOf(id: Id, table: LienWaiverOptions['table']) {
  const refusal = `holdback_release ${id} not found`;
  if (table !== 'lien_holdback_releases') return existing('holdback_releases', id, refusal);
  const tracked = existing(table, id, refusal);
  return { ...tracked, amount: tracked.holdback_amount, sub_id: null };
}

const claimantOf = (subcontract: Id): string =>
  value<string>(
    `select coalesce(nullif(trim(v.name), ''), trim(s.company_name)) from subcontractors s left join vendors v on v.id = s.vendor_id where s.id = ?`,
    subcontract,
  ) || 'Sub/Vendor';

const safety: Handlers<typeof holdback> = {
  /** A received waiver covers any payment, a partial one only up to its amount. */
  checkLienSafety({ subId, paymentAmount }) {
    if (!subId) return { safe: false, reason: 'subId required' };
    const subcontract = rowById('subcontractors', subId);
    if (!subcontract) return { safe: false, reason: 'subcontractor not found' };
    const status = normalized(subcontract.lien_waiver_status) || 'pending';
    if (status === 'waived') return { safe: true, reason: 'waiver requirement waived by user' };
    if (status !== 'received' && status !== 'partial') {
      return { safe: false, reason: `Lien waiver status: ${status}. Cannot pay until waiver received (or override).` };
    }
    const waiver_through = num(subcontract.lien_waiver_through_amount);
    const proposed_paid = roundCents(num(subcontract.paid_to_date) + num(paymentAmount));
    if (status === 'received' || proposed_paid <= waiver_through) return { safe: true, reason: 'lien waiver on file', waiver_through };
    const reason = `Partial lien waiver covers only ${formatLedgerCad(waiver_through)}. New paid total would be ${formatLedgerCad(proposed_paid)}. Request fresh waiver.`;
    return { safe: false, reason, waiver_through, proposed_paid };
  },
};

const drafting: Handlers<typeof wiring> = {
  generateLienWaiver: (id, options) =>
    inTransaction(() => {
      const release = releaseOf(id, options?.table);
      const amount = num(release.amount);
      const waiver = upsert('lien_waivers', {
        project_id: release.project_id,
        waiver_type: options?.waiver_type || (amount > 0 ? 'unconditional' : 'conditional'),
        payer_name: options?.payer_name || rowById('projects', release.project_id)?.name || 'Owner',
        claimant_name: options?.claimant_name || (release.sub_id ? claimantOf(release.sub_id) : ''),
        invoice_number: options?.invoice_number || `HR-${id}`,
        through_date: release.release_date || todayIso(),
        waiver_amount: String(amount),
        notes: `Auto-generated on holdback release #${id}`,
      });
      return { lien_waiver_id: waiver.id, holdback_release_id: id };
    }),
};

export const lienWaivers = { ...safety, wiring: drafting };
