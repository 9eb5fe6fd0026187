import type Database from 'better-sqlite3';
import { sampleBids } from '../../data/bids/sample-bids.ts';

/** Tendering is done in the bid register: a project that still has the retired status "tender" moves there. */
export const tendersToBids = `
  insert into bid_tracker (project_name, client, location, status, estimated_value, project_type, notes, project_id)
    select coalesce(nullif(name, ''), 'Tender'), coalesce(nullif(client_name, ''), nullif(client, '')),
      coalesce(nullif(address, ''), nullif(location, '')), 'Active',
      case when typeof(contract_value) in ('integer', 'real') then contract_value else 0 end,
      'General', 'Moved from project status "Tender"', id
    from projects
    where lower(trim(status)) = 'tender' and id not in (select project_id from bid_tracker where project_id is not null);
  update projects set status = 'planning', updated_at = datetime('now') where lower(trim(status)) = 'tender'`;

export function markSampleBids(database: Database.Database): void {
  const mark = database.prepare(
    `update bid_tracker set is_demo = 1
     where coalesce(is_demo, 0) = 0 and project_id is null and project_name = ? and client = ?`,
  );
  for (const bid of sampleBids) mark.run(bid.project_name, bid.client);
}

/**
 * A bid has one comparison, which is saved with an upsert: that needs a unique index without a condition.
 * Where several are stored, the latest stays with the bid; the others are kept without one.
 */
export function oneComparisonPerBid(database: Database.Database): void {
  const stored = database.prepare(`select sql from sqlite_master where name = 'uniq_bid_comparisons_bid'`).pluck().get();
  if (typeof stored === 'string' && !/\bwhere\b/i.test(stored)) return;
  database.exec(`
    drop index if exists uniq_bid_comparisons_bid;
    update bid_comparisons set bid_tracker_id = null
      where id in (
        select id from (
          select id, row_number() over (partition by bid_tracker_id order by updated_at desc, id desc) as place
          from bid_comparisons where bid_tracker_id is not null
        ) where place > 1
      );
    create unique index uniq_bid_comparisons_bid on bid_comparisons (bid_tracker_id)`);
}
