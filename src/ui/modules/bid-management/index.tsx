import type { ComponentType } from 'react';
import { Badge, recordScreen, type Tab } from '../../kit/index.ts';
import { ActiveBidBar, ActiveBidProvider } from './active-bid.tsx';
import { BidderRegistry } from './bidder-registry.tsx';
import { BidComparisonMatrix } from './comparison/matrix.tsx';
import { BidDocumentBuilder } from './documents/builder.tsx';
import { BidLevelingSheet } from './leveling/sheet.tsx';
import { TenderPackages } from './packages/tender-packages.tsx';
import { BidTracker } from './tracker/bid-tracker.tsx';
import './bid-management.css';

const ofActiveBid = (title: string, Screen: ComponentType, badge?: Tab['badge']): Tab => ({
  title,
  badge,
  Component: () => (
    <div className="bid-management bid-tab" data-company-wide>
      <ActiveBidBar />
      <Screen />
    </div>
  ),
});

const Tabs = recordScreen({
  title: 'Bid Management',
  tabs: [
    BidTracker,
    ofActiveBid('Tender Packages', TenderPackages),
    ofActiveBid('Bid Comparison', BidComparisonMatrix),
    ofActiveBid(
      'Bid Leveling',
      BidLevelingSheet,
      <>
        {' '}
        <Badge tone="purple">AI</Badge>
      </>,
    ),
    BidderRegistry,
    ofActiveBid('Document Builder', BidDocumentBuilder),
  ],
});

export default function BidManagement() {
  return (
    <ActiveBidProvider>
      <Tabs />
    </ActiveBidProvider>
  );
}
