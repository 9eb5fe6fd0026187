import { type BidBucket, bidWinLossReport, formatSignedPercent } from '../../../rules/bids/bids.ts';
import { formatWholeDollars } from '../../../rules/values/money.ts';
import { api } from '../../api.ts';
import {
  Card,
  type Cell,
  figure,
  orDash,
  ProgressBar,
  type ReportColumn,
  type ReportSection,
  report,
  reportTable,
  sideBySide,
} from '../../kit/index.ts';

const dollars = (value: Cell) => formatWholeDollars(value, 'zero');
const rate = orDash((value: number) => `${value}%`);
const gap = orDash(formatSignedPercent);

const FIGURES: ReportColumn<BidBucket>[] = [
  { key: 'bids', label: 'Bids' },
  { key: 'won', label: 'Won', tone: () => 'green' },
  { key: 'lost', label: 'Lost', tone: () => 'red' },
  { key: 'winRate', label: 'Win rate', as: rate, strong: true },
  { key: 'bidValue', label: 'Value bid', as: dollars },
  { key: 'wonValue', label: 'Value won', as: dollars },
  { key: 'avgGap', label: 'Avg gap vs winner', as: gap },
];

function breakdown(title: string, rows: BidBucket[]): ReportSection {
  const figures = FIGURES.map(column => ({ ...column, align: 'right' as const }));
  return rows.length > 0 ? reportTable({ title, rows, columns: [{ key: 'key', label: title.replace(/^By /, '') }, ...figures] }) : {};
}

function lossReasons(rows: ReturnType<typeof bidWinLossReport>['lossReasons']): ReportSection {
  const { paper } = reportTable({
    title: 'Loss Reasons',
    rows,
    columns: [
      { key: 'reason', label: 'Reason' },
      { key: 'count', label: 'Bids lost', align: 'right' },
      { key: 'pct', label: 'Share', align: 'right', as: rate },
    ],
  });
  const screen = (
    <Card title="Loss Reasons">
      {rows.length === 0 && <p className="quiet">No lost bids yet.</p>}
      {rows.map(({ reason, count, pct }) => (
        <div key={reason} className="bar-with-labels">
          <span>{reason}</span>
          <span className="quiet">
            {count} · {pct}%
          </span>
          <ProgressBar percent={pct} label={reason} tone="red" />
        </div>
      ))}
    </Card>
  );
  return { screen, paper: rows.length > 0 ? paper : undefined };
}

export const BidResultsReport = report({ bids: api.getBidTracker }, ({ bids }) => bidWinLossReport(bids), {
  title: 'Bid Results',
  line: () => 'All bids in the tracker · win rate = won ÷ (won + lost) · gap = our price vs winning price',
  texts: { loading: 'Loading bids…', notLoaded: 'Could not load bids' },
  empty: ({ totals }) => totals.bids === 0 && 'No bids yet — add bids in Bid Management to see results.',
  cards: ({ totals, lossReasons: [top] }) => [
    figure('Bids', totals.bids, { tone: 'blue', sub: `${totals.won} won · ${totals.lost} lost` }),
    figure('Win rate', rate(totals.winRate), { tone: 'green', sub: 'Won ÷ decided' }),
    figure('Value won', dollars(totals.wonValue), { tone: 'purple', sub: `of ${dollars(totals.bidValue)} bid` }),
    figure('Avg gap vs winner', gap(totals.avgGap), { tone: 'yellow', sub: top ? `Top loss reason: ${top.reason}` : 'No losses recorded' }),
  ],
  sections: results => [
    breakdown('By Trade', results.byTrade),
    breakdown('By Client', results.byClient),
    sideBySide(lossReasons(results.lossReasons), breakdown('Lost To', results.lostTo)),
    breakdown('By Month', results.byMonth),
  ],
  paper: ({ totals: { bids, won, lost, winRate, wonValue, avgGap } }) => ({
    title: 'Bid Results Report',
    heading: 'Bid Results Report',
    line: `${bids} bids · ${won} won · ${lost} lost · win rate ${rate(winRate)} (won ÷ decided) · value won ${dollars(wonValue)} · avg gap vs winner ${gap(avgGap)}`,
  }),
});
