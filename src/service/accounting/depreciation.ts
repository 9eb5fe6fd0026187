import type { accounting } from '../../contract/accounting.ts';
import type { Handlers, Id } from '../../contract/operation.ts';
import { depreciationEntries, isDueForPosting } from '../../rules/accounting/depreciation.ts';
import { monthKey, todayIso } from '../../rules/values/dates.ts';
import { countOf } from '../../rules/values/values.ts';
import type { Row } from '../../schema/tables.ts';
import { inTransaction, row, rows } from '../core/database.ts';
import { updateRow, upsert } from '../core/writer.ts';
import { replacePostedCosts } from '../cost/posted-costs.ts';

/** Writes those of an asset's two entries that are not there yet, and stamps the asset with the month. */
function postAsset(project_id: Id, asset: Row<'assets'>, date: string) {
  const { journal, cost } = depreciationEntries(asset, date);
  const month = monthKey(date);
  const hasJournal = row('select id from journal_entries where project_id = ? and reference = ?', project_id, journal.reference);
  // A cost entry has no asset id, and two assets may share a name, so it counts only if this asset's journal entry exists too.
  const hasCost =
    hasJournal &&
    row(
      'select id from cost_entries where project_id = ? and vendor = ? and description = ? and substr(entry_date, 1, 7) = ?',
      project_id,
      cost.vendor,
      cost.description,
      month,
    );
  if (!hasJournal) upsert('journal_entries', { ...journal, project_id });
  if (!hasCost) replacePostedCosts([], { ...cost, project_id });
  updateRow('assets', asset.id, { last_depr_posted: month });
  return { journal: !hasJournal, cost: !hasCost };
}

export const depreciation: Handlers<typeof accounting, 'postMonthlyDepreciation'> = {
  // One transaction: closed books refuse the whole month and stamp nothing, and two windows cannot both post it.
  postMonthlyDepreciation: project =>
    inTransaction(() => {
      const date = todayIso();
      const month = monthKey(date);
      const active = rows<Row<'assets'>>(
        `select * from assets where project_id = ? and status = 'Active' order by purchase_date desc, id desc`,
        project,
      );
      if (active.length === 0) throw new Error('No active assets to depreciate');
      const due = active.filter(asset => isDueForPosting(asset, date));
      if (due.length === 0 && active.some(asset => asset.last_depr_posted === month)) {
        throw new Error(`Depreciation already posted for ${month}`);
      }
      const posted = due.map(asset => postAsset(project, asset, date));
      return { month, journalEntries: countOf(posted, ({ journal }) => journal), costEntries: countOf(posted, ({ cost }) => cost) };
    }),
};
