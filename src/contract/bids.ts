import type { Row } from '../schema/tables.ts';
import { type Id, read, records, type Saved, write } from './operation.ts';

export interface BidDeleted {
  id: Id | null;
  deleted: 0 | 1;
  missing?: true;
  linkedProjectId?: Id | null;
  projectDeleted?: boolean;
  projectDeleteError?: string;
  skippedTables?: string[];
}

export interface BidComparison {
  bid_tracker_id?: Id | null;
  /** Names, in column order. */
  bidders?: string[];
  /** A cell's text under "<division>__<bidder>"; a total quoted through an invitation under the bidder's name alone. */
  amounts?: Record<string, string | number>;
  source?: 'auto-synced';
}

export interface QuoteItem {
  desc: string;
  amount: number | null;
}

export interface LevelingBidder {
  id: number;
  name: string;
  /** The pasted quote. */
  rawText: string;
  items?: QuoteItem[];
  /** The amount quoted through an invitation. */
  total?: number;
}

export interface LeveledBids {
  /** `leftOut` names the sums and taxes of the quote. */
  bidders: (LevelingBidder & { items: QuoteItem[]; leftOut?: string })[];
  /** `bids` holds each bidder's amount by the bidder's id. */
  rows: { desc: string; bids: Record<number, number | null> }[];
}

export interface BidLeveling {
  bidders: LevelingBidder[];
  leveled: LeveledBids | null;
}

export const bids = {
  ...records('bid_tracker', { list: 'getBidTracker', order: 'bid_due_date' }),
  saveBidTracker: write<(bid: Saved<'bid_tracker'>) => { id: Id; project_id: Id | null; autoCreatedProject?: true }>(),
  deleteBidTracker: write<(bid: Id | { id: Id; deleteLinkedProject?: boolean }) => BidDeleted>(),
  ...records('bidding_documents', {
    list: 'getBiddingDocuments',
    remove: 'deleteBiddingDocument',
    by: 'bid_tracker_id',
    order: '-created_at',
    all: {},
  }),
  saveBiddingDocument: write<(document: Saved<'bidding_documents'>) => { id: Id }>(),
  ...records('bid_packages', {
    list: 'getBidPackages',
    save: 'saveBidPackage',
    remove: 'deleteBidPackage',
    by: 'bid_tracker_id',
    order: 'created_at',
  }),
  getBidComparison: read<(bid?: Id | null) => BidComparison | null>(),
  saveBidComparison: write<(comparison: BidComparison) => { ok: true }>(),
  getBidLeveling: read<(bid: Id) => BidLeveling | null>(),
  saveBidLeveling: write<(leveling: Partial<BidLeveling> & { bid_tracker_id: Id }) => { ok: true }>(),
  ...records('bidder_registry', { list: 'getBidderRegistry', save: 'saveBidder', remove: 'deleteBidder', order: 'company_name' }),

  ...records('leads', {
    list: 'getLeads',
    save: 'saveLead',
    remove: 'deleteLead',
    order: '-updated_at',
    parts: { lead_activities: 'lead_id' },
  }),
  ...records('lead_activities', {
    list: 'getLeadActivities',
    save: 'saveLeadActivity',
    remove: 'deleteLeadActivity',
    by: 'lead_id',
    order: '-created_at, -id',
    limit: 500,
  }),
};

export type Bid = Row<'bid_tracker'>;
