import { createContext, type ReactNode, useContext, useEffect, useMemo, useState } from 'react';
import type { Bid } from '../../../contract/bids.ts';
import type { Answer, Id } from '../../../contract/operation.ts';
import { api } from '../../api.ts';
import { type Autosaved, act, Select, StatusBadge, useAutosave, useOpenTab, useRead } from '../../kit/index.ts';
import { BID_STATUSES, bidMoney } from './choices.ts';

interface ActiveBid {
  bids: readonly Bid[];
  /** The bid that the tabs work on; none only while there are no bids. */
  bid?: Bid;
  select: (id?: Id) => void;
}

const ActiveBidContext = createContext<ActiveBid>({ bids: [], select() {} });

export const useActiveBid = () => useContext(ActiveBidContext);

const NO_BIDS: Bid[] = [];

/** Outlives the module, which is unmounted after visits to several others: quotes typed then must not go to another bid. */
let lastActive: Id | undefined;

export function ActiveBidProvider({ children }: { children: ReactNode }) {
  const { data: bids = NO_BIDS } = useRead(api.getBidTracker);
  const [selectedId, select] = useState(lastActive);
  const bid = bids.find(({ id }) => id === selectedId) ?? bids[0];
  // The first bid is remembered by its id, or one added with an earlier due date would take its place.
  if (bid && bid.id !== selectedId) select(bid.id);
  useEffect(() => {
    if (bid) lastActive = bid.id;
  }, [bid]);
  const value = useMemo(() => ({ bids, bid, select }), [bids, bid]);
  return <ActiveBidContext value={value}>{children}</ActiveBidContext>;
}

interface BidChooserProps {
  label: string;
  placeholder?: string;
  describe?: (bid: Bid) => string;
}

export function BidChooser({ label, placeholder = '— Select Bid —', describe = bid => bid.project_name }: BidChooserProps) {
  const { bids, bid, select } = useActiveBid();
  return (
    <Select
      className="bid-chooser"
      aria-label={label}
      value={bid?.id ?? ''}
      onChange={event => select(Number(event.target.value) || undefined)}
    >
      <option value="">{placeholder}</option>
      {bids.map(offered => (
        <option key={offered.id} value={offered.id}>
          {describe(offered)}
        </option>
      ))}
    </Select>
  );
}

const describeInFull = ({ project_name, client, estimated_value }: Bid) =>
  [project_name, client, estimated_value && bidMoney(estimated_value)].filter(Boolean).join(' · ');

export function ActiveBidBar() {
  const { bid } = useActiveBid();
  const openTab = useOpenTab();
  return (
    <div className="active-bid" data-no-print>
      <strong>Active bid:</strong>
      <BidChooser label="Active bid" placeholder="— Select a bid —" describe={describeInFull} />
      {bid?.status && <StatusBadge status={bid.status} of={BID_STATUSES} />}
      {bid?.bid_due_date && <span className="quiet">Due {bid.bid_due_date}</span>}
      <button type="button" className="link" onClick={() => openTab('Bid Tracker')}>
        ← Back to Bid Tracker
      </button>
    </div>
  );
}

export interface BidRecord<Stored, Draft> {
  read: (bid: Id) => Promise<Answer<Stored | null>>;
  /** Makes the draft to edit, from the stored record if there is one. */
  draftOf: (stored?: Stored) => Draft;
  save: (draft: Draft, bid: Id) => Promise<Answer<unknown>>;
  delay: number;
}

const NO_BID = 0;

/**
 * A record that follows the active bid and saves by itself, always to the bid it was read for. There is no draft until the read
 * has succeeded, so a failed one cannot lead to the stored record being overwritten. Without a bid the draft is a scratch pad.
 */
export function useBidRecord<Stored, Draft extends object>({
  read,
  draftOf,
  save,
  delay,
}: BidRecord<Stored, Draft>): Autosaved<Draft> & { error?: string } {
  const bidId = useActiveBid().bid?.id;
  const { data, loading, error } = useRead(read, bidId);
  const isRead = !loading && !error;
  const stored = useMemo(() => (data || isRead ? draftOf(data as Stored | undefined) : undefined), [data, isRead, draftOf]);
  const write = async (draft: Draft, id: string | number) =>
    id === NO_BID ? { ok: true as const, value: null } : act(() => save(draft, Number(id)), { failed: 'Save failed' });
  return { ...useAutosave(bidId ?? NO_BID, stored, write, delay), error };
}
