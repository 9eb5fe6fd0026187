import { randomBytes } from 'node:crypto';
import type { BidComparison, BidLeveling, bids } from '../../contract/bids.ts';
import type { Handlers, Id } from '../../contract/operation.ts';
import type { wiring } from '../../contract/wiring.ts';
import { groupBy, num } from '../../rules/values/values.ts';
import type { Row } from '../../schema/tables.ts';
import { existing, inTransaction, row, rowById, rows, run, value } from '../core/database.ts';
import { insertRow, updateRow, upsert } from '../core/writer.ts';
import { existingBid } from './tracker.ts';

interface Quote {
  name: string;
  amount: number;
  description: string;
}

/** Without a bid: the single company-wide comparison of older versions. */
const comparisonRow = (bid: Id | null | undefined) =>
  row<Row<'bid_comparisons'>>('select * from bid_comparisons where bid_tracker_id is ? order by id limit 1', bid || null);

const comparisonOf = (bid: Id | null | undefined): BidComparison | null => JSON.parse(comparisonRow(bid)?.data_json || 'null');

function storeComparison(comparison: BidComparison): void {
  const bid = comparison.bid_tracker_id ? existingBid(comparison.bid_tracker_id).id : null;
  const fields = { bid_tracker_id: bid, data_json: JSON.stringify(comparison), updated_at: new Date().toISOString() };
  const stored = comparisonRow(bid);
  if (stored) updateRow('bid_comparisons', stored.id, fields);
  else insertRow('bid_comparisons', fields);
}

function levelingOf(bid: Id): BidLeveling | null {
  const stored = row<Row<'bid_leveling'>>('select * from bid_leveling where bid_tracker_id = ?', bid);
  return stored ? { bidders: JSON.parse(stored.bidders_json || '[]'), leveled: JSON.parse(stored.leveled_json || 'null') } : null;
}

function storeLeveling(bid: Id, { bidders, leveled }: Partial<BidLeveling>): void {
  run(
    `insert into bid_leveling (bid_tracker_id, bidders_json, leveled_json) values (?, ?, ?) on conflict (bid_tracker_id)
     do update set bidders_json = excluded.bidders_json, leveled_json = excluded.leveled_json, updated_at = datetime('now')`,
    existingBid(bid).id,
    JSON.stringify(bidders ?? []),
    JSON.stringify(leveled ?? null),
  );
}

/** What was submitted for a bid or one of its packages, directly or through an invitation, newest first. */
const quotesOf = (bid: Id): Quote[] =>
  rows<Quote>(
    `with packages as (select id from bid_packages where bid_tracker_id = @bid)
     select coalesce(nullif(i.sub_company, ''), 'Bidder ' || s.id) as name, s.amount, coalesce(s.description, '') as description
     from sub_submissions s left join sub_portal_invites i on i.id = s.sub_portal_invite_id
     where s.bid_tracker_id = @bid or i.bid_tracker_id = @bid or s.bid_package_id in packages or i.bid_package_id in packages
     order by s.submitted_at desc, s.id desc`,
    { bid },
  ).map(quote => ({ ...quote, amount: num(quote.amount) }));

/** Typed prices are kept: a quoted total is keyed by the bidder's name alone, which collides with no cell key. */
function addToComparison(bid: Id, quotes: Quote[]): void {
  const stored = comparisonOf(bid);
  storeComparison({
    bid_tracker_id: bid,
    bidders: [...new Set([...(stored?.bidders ?? []), ...quotes.map(quote => quote.name)])],
    amounts: { ...stored?.amounts, ...Object.fromEntries(quotes.map(quote => [quote.name, quote.amount])) },
    source: 'auto-synced',
  });
}

/** Pasted quotes and the levelled result stay. */
function addToLeveling(bid: Id, quotes: Quote[]): void {
  const { bidders, leveled } = levelingOf(bid) ?? { bidders: [], leveled: null };
  for (const { name, amount: total, description } of quotes) {
    const known = bidders.find(bidder => bidder.name === name);
    if (known) Object.assign(known, { total, rawText: known.rawText?.trim() ? known.rawText : description });
    else bidders.push({ id: Math.max(0, ...bidders.map(bidder => bidder.id)) + 1, name, rawText: description, items: [], total });
  }
  storeLeveling(bid, { bidders, leveled });
}

/** False for a bidder who is gone from the registry or is invited already. */
function invite(bidderId: Id, bidPackage: Row<'bid_packages'>): boolean {
  const bidder = rowById('bidder_registry', bidderId);
  if (!bidder) return false;
  const company = bidder.company_name;
  if (!company) throw new Error('A bidder without a company name cannot be invited');
  if (
    value(`select 1 from sub_portal_invites where bid_package_id = ? and sub_company = ? and status = 'active'`, bidPackage.id, company)
  ) {
    return false;
  }
  upsert('sub_portal_invites', {
    bid_tracker_id: bidPackage.bid_tracker_id,
    bid_package_id: bidPackage.id,
    sub_company: company,
    contact_email: bidder.email ?? '',
    contact_name: bidder.contact_name ?? '',
    scope: bidPackage.scope || bidPackage.description || '',
    contract_amount: num(bidPackage.estimated_value),
    access_token: randomBytes(16).toString('hex'),
    status: 'active',
  });
  return true;
}

const records: Handlers<typeof bids> = {
  getBidComparison: comparisonOf,
  saveBidComparison(comparison) {
    inTransaction(() => storeComparison(comparison));
    return { ok: true };
  },
  getBidLeveling: levelingOf,
  saveBidLeveling(leveling) {
    if (!leveling?.bid_tracker_id) throw new Error('bid_tracker_id required');
    storeLeveling(leveling.bid_tracker_id, leveling);
    return { ok: true };
  },
};

const workflows: Handlers<typeof wiring> = {
  invitePackageBidders: (id, bidders) =>
    inTransaction(() => {
      const bidPackage = existing('bid_packages', id, `bid_package ${id} not found`);
      if (!Array.isArray(bidders) || bidders.length === 0) throw new Error('select at least one bidder');
      let invited = 0;
      for (const bidder of bidders) if (invite(bidder, bidPackage)) invited += 1;
      updateRow('bid_packages', id, { status: 'Out for Quote' });
      return { invited, skipped: bidders.length - invited, package_id: id };
    }),

  syncBidFromSubmissions: id =>
    inTransaction(() => {
      const submissions = quotesOf(existingBid(id).id);
      const latest = [...groupBy(submissions, quote => quote.name).values()].map(([newest]) => newest);
      if (latest.length > 0) {
        addToComparison(id, latest);
        addToLeveling(id, latest);
      }
      const lowest = latest.toSorted((a, b) => a.amount - b.amount).at(0);
      return {
        bid_id: id,
        submissions_count: submissions.length,
        bidders_count: latest.length,
        lowest_vendor: lowest?.name ?? null,
        lowest_amount: lowest?.amount ?? 0,
      };
    }),
};

/** Bid invitations, quote comparison and levelling. */
export const bidQuotes = { ...records, wiring: workflows };
