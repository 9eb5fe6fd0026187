import { Check, CircleDashed, CircleHelp, Clock, Handshake, TrendingUp } from 'lucide-react';
import type { ReactNode } from 'react';
import type { BuyoutRow } from '../../../../contract/estimating.ts';
import type { Id } from '../../../../contract/operation.ts';
import { dollars } from '../../../../rules/values/money.ts';
import { plural } from '../../../../rules/values/text.ts';
import { api } from '../../../api.ts';
import { aboveZero, Badge, Collapsible, type Column, Table, type Tone, useRead } from '../../../kit/index.ts';
import { withSign } from '../../../shared/cost/formats.ts';
import { Strip } from '../scope-table.tsx';

const whole = (amount: unknown) => dollars(amount, 0);
const signedWhole = withSign(whole);
const signedPercent = (percent: number) => `${percent >= 0 ? '+' : ''}${percent.toFixed(1)}%`;

const OVER_PERCENT = 5;
const toneOf = (percent: number, savingBelow: number): Tone | undefined =>
  percent > OVER_PERCENT ? 'red' : percent < savingBelow ? 'green' : undefined;

const BADGES: Record<BuyoutRow['status'] | 'over', [label: string, tone: Tone, icon: ReactNode]> = {
  open: ['Open', 'gray', <CircleDashed key="open" />],
  over: ['Over', 'red', <TrendingUp key="over" />],
  awarded: ['Awarded', 'green', <Check key="awarded" />],
  unmatched: ['Unmatched', 'yellow', <CircleHelp key="unmatched" />],
  partial: ['Partial', 'blue', <Clock key="partial" />],
};

type Trade = BuyoutRow & { id?: Id };
const DIFFERENCE = { align: 'right', tone: (trade: Trade) => toneOf(trade.variancePct, -3) } as const;

const COLUMNS: Column<Trade>[] = [
  {
    key: 'tradeName',
    label: 'Trade',
    least: '200px',
    show: ({ tradeName, subCount }) => (
      <span title={tradeName}>
        {tradeName} {subCount > 0 && <span className="quiet">({plural(subCount, 'sub')})</span>}
      </span>
    ),
  },
  { key: 'budget', label: 'Budget', align: 'right', as: whole },
  { key: 'committed', label: 'Committed', align: 'right', as: aboveZero(whole) },
  { ...DIFFERENCE, label: 'Δ', value: trade => (trade.status === 'open' ? '—' : signedWhole(trade.variance)) },
  {
    ...DIFFERENCE,
    label: 'Δ %',
    // In a span, since the table would show a saving in the red of a negative amount.
    show: trade => (trade.status === 'open' || trade.budget === 0 ? '—' : <span>{signedPercent(trade.variancePct)}</span>),
  },
  {
    label: 'Status',
    fit: true,
    show: ({ status, variancePct }) => {
      const [label, tone, icon] = BADGES[status !== 'open' && variancePct > OVER_PERCENT ? 'over' : status];
      return (
        <Badge tone={tone}>
          {icon}
          {label}
        </Badge>
      );
    },
  },
];

/** Below this window height the card starts folded, or it would push the budget out of view. */
const TALL_WINDOW = 900;

const TITLE = (
  <b className="named">
    <Handshake aria-hidden="true" />
    Buyout Status
  </b>
);

/** The direct cost that the contract estimate allowed for each trade, against the subcontracts awarded for it. */
export function BuyoutDashboard({ projectId }: { projectId: Id }) {
  const { data, loading, error } = useRead(api.getBuyoutStatus, projectId);
  if (!data?.estimateId || !data.summary) {
    const help = 'Convert an estimate to Contract first — the buyout dashboard compares awarded subs against the locked estimate baseline.';
    return (
      <div className="card buyout-note">
        {TITLE}
        <span className={error ? 'text-red' : 'quiet'}>{loading ? 'Loading buyout…' : error ? 'Could not load buyout data' : help}</span>
      </div>
    );
  }
  const { totalBudget, totalCommitted, variance, variancePct, tradesAwarded, tradesOpen, tradesPartial } = data.summary;
  const counts = `${tradesAwarded} awarded · ${tradesOpen} open · ${tradesPartial} partial`;
  return (
    <Collapsible
      className="buyout"
      defaultOpen={window.innerHeight >= TALL_WINDOW}
      summary={TITLE}
      actions={<span className="quiet">{counts}</span>}
    >
      <Strip
        of={[
          { label: 'Estimate Budget', value: whole(totalBudget) },
          { label: 'Committed (subs)', value: whole(totalCommitted) },
          { label: 'Variance', value: `${signedWhole(variance)} (${signedPercent(variancePct)})`, tone: toneOf(variancePct, -5) },
        ]}
      >
        <p>Direct cost basis. For marked-up budget figures, see the estimate's per-trade Bid Price column.</p>
      </Strip>
      <Table
        label="Buyout by trade"
        sortable={false}
        columns={COLUMNS}
        data={data.rows}
        emptyMessage="No trades found on the contract estimate."
      />
    </Collapsible>
  );
}
