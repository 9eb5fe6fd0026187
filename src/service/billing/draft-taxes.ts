import type { Project } from '../../contract/projects.ts';
import { claimHoldbackPct, claimTotals, claimWork, includesTax, taxPlaceOf } from '../../rules/billing/claim-amounts.ts';
import { addMoney, subtractMoney } from '../../rules/values/money.ts';
import { SQL_CLAIM_DRAFT } from '../../rules/values/statuses.ts';
import { num } from '../../rules/values/values.ts';
import type { Row } from '../../schema/tables.ts';
import { booksLockedThrough } from '../core/books-lock.ts';
import { rows } from '../core/database.ts';
import { updateRow } from '../core/writer.ts';
import { setting } from '../settings/store.ts';

/**
 * Draft claims follow their project to another province. A tax that was typed or left out stays, and so do the amounts in
 * closed books.
 */
export function taxDraftsAnew(before: Project, after: Project): void {
  const [from, to] = [before, after].map(project => taxPlaceOf(project, { market: setting('market') }));
  if (from!.province === to!.province) return;
  const drafts = rows<Row<'progress_claims'>>(
    `select * from progress_claims where project_id = ? and ${SQL_CLAIM_DRAFT} and tax_override is null
     and substr(coalesce(nullif(invoice_date, ''), nullif(period_end, ''), '~'), 1, 10) > ?`,
    after.id,
    booksLockedThrough(),
  );
  for (const claim of drafts.filter(includesTax)) {
    const [charged, tax_amount] = [from!, to!].map(place => claimTotals(claimWork(claim), claimHoldbackPct(claim, before), place).tax);
    if (charged !== num(claim.tax_amount)) continue;
    const change = subtractMoney(tax_amount, charged);
    const [gross_amount, net_amount] = [claim.gross_amount, claim.net_amount].map(amount => addMoney(num(amount), change));
    updateRow('progress_claims', claim.id, { tax_amount, gross_amount, net_amount });
  }
}
