import { memo, useMemo } from 'react';
import type { LeveledBids } from '../../../../contract/bids.ts';
import { isNothing } from '../../../../rules/values/values.ts';
import { Badge, type Column, Table } from '../../../kit/index.ts';
import { LeftOut } from '../../../shared/billing/left-out.tsx';
import { bidMoney } from '../choices.ts';
import { bidderTotals, isLowestInRow, type LeveledRow, sortedByLowBid } from './rules.ts';

type Row = LeveledRow & { id: number };

function columnsOf(leveled: LeveledBids): Column<Row>[] {
  const totals = bidderTotals(leveled);
  return [
    { key: 'desc', label: 'Line Item', least: '240px' },
    ...leveled.bidders.map(
      ({ id, name }, index): Column<Row> => ({
        label: name || 'Bidder',
        align: 'right',
        value: row => row.bids[id],
        as: amount => (isNothing(amount) ? 'Not included' : bidMoney(amount)),
        tone: row => (isNothing(row.bids[id]) ? 'red' : isLowestInRow(row, id) ? 'green' : undefined),
        footer: () => (
          <>
            {totals[index]!.low && <Badge tone="green">LOW</Badge>} {bidMoney(totals[index]!.total)}
          </>
        ),
      }),
    ),
  ];
}

/** Memoised, so that typing in a quote above does not render the table again. */
export const LeveledComparison = memo(function LeveledComparison({ leveled, byLowBid }: { leveled: LeveledBids; byLowBid: boolean }) {
  const columns = useMemo(() => columnsOf(leveled), [leveled]);
  const rows = useMemo(() => {
    const numbered = leveled.rows.map((row, id) => ({ ...row, id }));
    return byLowBid ? sortedByLowBid(numbered) : numbered;
  }, [leveled, byLowBid]);
  return (
    <section className="card leveled">
      <header className="line">
        <h2>Leveled Comparison</h2>
        <span className="quiet grow">
          {rows.length} line items · {leveled.bidders.length} bidders
        </span>
        <Badge tone="green">Lowest bid per item</Badge>
        <Badge tone="red">Scope gap (not included)</Badge>
      </header>
      <Table label="Leveled Comparison" sortable={false} columns={columns} data={rows} totalLabel="TOTAL" />
      {leveled.bidders.map(({ id, name, leftOut }) => (
        <LeftOut key={id} text={leftOut} of={name || 'Bidder'} />
      ))}
    </section>
  );
});
