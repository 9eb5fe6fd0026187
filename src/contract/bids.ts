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

export const bids = {
  ...records('bid_tracker', { list: 'getBidTracker', order: 'bid_due_date' }),
  saveBidTracker: write<(bid: Saved<'bid_tracker'>) => { id: Id; project_id: Id | null; autoCreatedProject?: true }>(),
  deleteBidTracker: write<(bid: Id | { id: Id; deleteLinkedProject?: boolean }) => BidDeleted>({ later: true }),
  ...records('bidding_documents', {
    list: 'getBiddingDocuments',
    remove: 'deleteBiddingDocument',
    by: 'bid_tracker_id',
    order: '-created_at',
    all: {},
  }),
  saveBiddingDocument: write<(document: Saved<'bidding_documents'>) => { id: Id }>({ later: true }),
  ...records('bid_packages', {
    list: 'getBidPackages',
    save: 'saveBidPackage',
    remove: 'deleteBidPackage',
    by: 'bid_tracker_id',
    order: 'created_at',
  }),
  getBidComparison: read<(bid?: Id | null) => unknown>({ later: true }),
  saveBidComparison: write<(comparison: Record<string, unknown> & { bid_tracker_id?: Id }) => { ok: true }>({ later: true }),
  getBidLeveling: read<(bid: Id) => { bidders: unknown[]; leveled: unknown } | null>({ later: true }),
  saveBidLeveling: write<(leveling: { bid_tracker_id: Id; bidders?: unknown[]; leveled?: unknown }) => { ok: true }>({ later: true }),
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
    order: '-created_at',
    limit: 500,
  }),
};

export type Bid = Row<'bid_tracker'>;
