import type Database from 'better-sqlite3';

interface Draw {
  id: number;
  project_id: number;
  number: number;
  draw_date: string | null;
  amount: number;
  source: string;
  is_drawn: 0 | 1;
}

interface Entry {
  id: number;
  project_id: number;
  reference: string;
  entry_date: string | null;
  amount: number;
  description: string;
}

const namesSource = (entry: Entry, source: string) => `${entry.description}:`.includes(` — ${source}:`);

/**
 * Older versions did not store which journal entry a draw had posted. Draws can share a number, so an entry goes first to one of its date
 * and amount, also when that draw was numbered or renumbered since. Two sources can each have a draw 1, so the entry has to name the source
 * too. After a source was renamed its entries name none, and are recognised by their date and amount. A draw that was set back after its
 * approval has an entry too, or its next approval would post a second one. Approved draws come first.
 */
export function linkDrawEntries(database: Database.Database): void {
  const draws = database
    .prepare<[], Draw>(
      `select d.id, d.project_id, coalesce(d.draw_number, d.id) as number, draw_date, amount, coalesce(nullif(source_name, ''), 'Loan') as source,
         lower(trim(d.status)) in ('approved', 'funded') as is_drawn
       from loan_draws d left join financing_sources s on s.id = d.financing_source_id
       where journal_entry_id is null order by draw_date desc`,
    )
    .all();
  if (draws.length === 0) return;
  const entries = new Set(
    database
      .prepare<[], Entry>(
        `select id, project_id, reference, entry_date, amount, coalesce(description, '') as description from journal_entries
         where reference like 'DRAW-%' and id not in (select journal_entry_id from loan_draws where journal_entry_id is not null)`,
      )
      .all(),
  );
  const sources = database.prepare<[], string>('select source_name from financing_sources').pluck().all();
  const link = database.prepare('update loan_draws set journal_entry_id = ? where id = ?');
  const hasNumber = (draw: Draw, entry: Entry) => entry.reference === `DRAW-${draw.number}`;
  const isExact = (draw: Draw, entry: Entry) =>
    entry.entry_date === draw.draw_date &&
    entry.amount === draw.amount &&
    (namesSource(entry, draw.source) || !sources.some(source => namesSource(entry, source)));

  const open = new Set(draws);
  for (const isEntryOf of [
    (draw: Draw, entry: Entry) => draw.is_drawn && hasNumber(draw, entry) && isExact(draw, entry),
    (draw: Draw, entry: Entry) => draw.is_drawn && isExact(draw, entry),
    (draw: Draw, entry: Entry) => draw.is_drawn && hasNumber(draw, entry) && namesSource(entry, draw.source),
    isExact,
  ]) {
    for (const draw of open) {
      const found = [...entries].find(entry => entry.project_id === draw.project_id && isEntryOf(draw, entry));
      if (!found) continue;
      link.run(found.id, draw.id);
      entries.delete(found);
      open.delete(draw);
    }
  }
}
