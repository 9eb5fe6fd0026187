import type { holdback } from '../../contract/holdback.ts';
import type { Handlers, Id } from '../../contract/operation.ts';
import { DEFAULT_HOLDBACK_PCT, stillHeld } from '../../rules/holdback/holdback.ts';
import { todayIso } from '../../rules/values/dates.ts';
import { holdbackInvoices, nextInSeries } from '../../rules/values/numbering.ts';
import { num } from '../../rules/values/values.ts';
import type { Row } from '../../schema/tables.ts';
import { billingPosition, holdbackWithheld } from '../billing/position.ts';
import { existing, rows } from '../core/database.ts';
import { saving } from '../core/records.ts';

const STATUTORY_RATE = DEFAULT_HOLDBACK_PCT / 100;

function nextInvoiceNumber(project: Id): string {
  const releases = rows<{ invoice_number: string }>('select invoice_number from holdback_releases where project_id = ?', project);
  return nextInSeries(
    releases.map(release => release.invoice_number),
    holdbackInvoices,
  );
}

function assertOwnSubcontract({ project_id, sub_id }: Partial<Row<'holdback_releases'>>): void {
  const subcontract = existing('subcontractors', sub_id, 'That subcontractor no longer exists');
  if (subcontract.project_id !== Number(project_id)) throw new Error('That subcontractor belongs to another project');
}

export const holdbackReleases: Handlers<typeof holdback> = {
  /** Every stored summary of the project gets the same live figures; nothing is written back. */
  getHoldback(project) {
    const summaries = rows<Row<'holdback_summary'>>('select * from holdback_summary where project_id = ? order by id', project);
    if (summaries.length === 0) return [];
    const position = billingPosition(project);
    return summaries.map(summary => {
      const rate = num(summary.holdback_rate) || STATUTORY_RATE;
      const held = holdbackWithheld(position, rate);
      return {
        ...summary,
        total_billed: position.billed,
        holdback_held: held,
        holdback_released: position.released,
        holdback_outstanding: stillHeld(held, position.released),
        below_statutory_min: rate < STATUTORY_RATE ? 1 : 0,
      };
    });
  },

  /** A release by the owner is billed, so a new one is numbered as an invoice. It keeps that number. */
  saveHoldbackRelease: saving('holdback_releases', {
    before(release, stored) {
      if (release.sub_id && Number(release.sub_id) !== stored?.sub_id) assertOwnSubcontract({ ...stored, ...release });
      if (stored) return { ...release, invoice_number: release.invoice_number || stored.invoice_number };
      const number = release.project_id && !release.sub_id ? nextInvoiceNumber(release.project_id) : null;
      return { ...release, invoice_number: release.invoice_number || number, release_date: release.release_date || todayIso() };
    },
  }),
};
