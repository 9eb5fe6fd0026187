import { ChevronRight, Plus } from 'lucide-react';
import { type EstimateTotals, scopeBidPrices } from '../../../../rules/estimating/calculation.ts';
import { formatCad, formatQuantity } from '../../../../rules/values/money.ts';
import { sumOf } from '../../../../rules/values/values.ts';
import { ActionButton, type Column, Table } from '../../../kit/index.ts';
import { Editable, ScopeDot } from '../controls.tsx';
import { amountOrDash, roundedCad } from '../formats.ts';
import { useEditor, useEditorState } from '../store.ts';
import { addNewTrade } from '../worksheet/actions.ts';

function scopeLinesOf(totals: EstimateTotals) {
  const lines = [...scopeBidPrices(totals)].map(([scope, bidPrice]) => {
    const directCost = scope.total - scope.allowance;
    return {
      id: undefined,
      trade: scope.trade,
      name: scope.name || 'Untitled scope',
      assemblies: scope.assemblies.length,
      quantity: scope.dominantQty,
      unit: scope.primaryUnit,
      labour: scope.labour - scope.allowanceLabour,
      material: scope.material - scope.allowanceMaterial,
      allowance: scope.allowance,
      directCost,
      bid: totals.summary.finalTotal > 0 ? bidPrice : directCost,
    };
  });
  const allBids = sumOf(lines, line => line.bid);
  return lines.map(line => ({ ...line, share: allBids > 0 ? (line.bid / allBids) * 100 : null }));
}

type ScopeLine = ReturnType<typeof scopeLinesOf>[number];

const amountColumn = (key: 'labour' | 'material' | 'directCost' | 'allowance' | 'bid', label: string): Column<ScopeLine> => ({
  key,
  label,
  align: 'right',
  as: roundedCad,
  footer: lines => roundedCad(sumOf(lines, line => line[key])),
});

const ALLOWANCE_COLUMN: Column<ScopeLine> = {
  ...amountColumn('allowance', 'Allowance'),
  hint: 'Pass-through — no OH / contingency / profit',
  as: amount => amountOrDash(Number(amount)),
};

const COLUMNS: Column<ScopeLine>[] = [
  {
    key: 'name',
    label: 'Scope',
    least: '100px',
    show: ({ trade, name }) => (
      <strong title={`Open ${name}`}>
        <ScopeDot trade={trade} /> {name}
      </strong>
    ),
  },
  { key: 'assemblies', label: 'Assemblies', align: 'right', footer: lines => sumOf(lines, line => line.assemblies) },
  { label: 'Key Qty', align: 'right', value: ({ quantity, unit }) => (quantity > 0 ? `${formatQuantity(quantity)} ${unit}` : null) },
  amountColumn('labour', 'Labour'),
  amountColumn('material', 'Material'),
  amountColumn('directCost', 'Direct Cost'),
  ALLOWANCE_COLUMN,
  amountColumn('bid', 'Bid Price'),
  {
    label: 'Bid / Unit',
    align: 'right',
    value: ({ bid, quantity, unit }) => (quantity > 0 ? `${formatCad(bid / quantity)}/${unit}` : null),
  },
  { label: '% of Bid', align: 'right', value: ({ share }) => (share === null ? null : `${share.toFixed(1)}%`) },
  { head: ' ', fit: true, show: () => <ChevronRight className="quiet" /> },
];
const COLUMNS_WITHOUT_ALLOWANCE = COLUMNS.filter(column => column !== ALLOWANCE_COLUMN);

/** The worksheet while all scopes are shown. */
export function ScopeSummaryTable() {
  const editor = useEditor();
  const lines = scopeLinesOf(useEditorState(state => state.totals));
  return (
    <div className="scope-table in-view">
      <Table
        label="All scopes"
        sortable={false}
        columns={lines.some(line => line.allowance > 0) ? COLUMNS : COLUMNS_WITHOUT_ALLOWANCE}
        data={lines}
        rowKey={line => line.trade.client_id}
        totalLabel={`${lines.length} scopes`}
        onRowClick={line => editor.openScope(line.trade.client_id)}
      />
      <div className="list-footer">
        Click a scope to open its assemblies.
        <Editable>
          <ActionButton label="Add Trade" icon={<Plus />} run={() => addNewTrade(editor)} />
        </Editable>
      </div>
    </div>
  );
}
