import { Plus, Trash2 } from 'lucide-react';
import { memo } from 'react';
import type { TradeTotals } from '../../../../rules/estimating/calculation.ts';
import { isDrywallTrade } from '../../../../rules/estimating/drywall.ts';
import { bareCost, netQuantity } from '../../../../rules/estimating/lines.ts';
import type { Assembly, Trade } from '../../../../rules/estimating/tree.ts';
import { formatQuantity } from '../../../../rules/values/money.ts';
import { plural } from '../../../../rules/values/text.ts';
import { normalized, sumByKey, sumOf } from '../../../../rules/values/values.ts';
import { ActionButton, Badge, Input } from '../../../kit/index.ts';
import { Editable, IconButton, scopeColourStyle } from '../controls.tsx';
import { patchTrade } from '../edits.ts';
import { formatQuantities } from '../formats.ts';
import { WallButtons } from '../panels/wall-buttons.tsx';
import { useEditor } from '../store.ts';
import { addNewAssembly, confirmDeleteTrade } from './actions.ts';
import { ComparableBidsBadge } from './comparable-bids.tsx';
import { primaryFamily } from './rows.ts';

const unitOf = (assembly: Assembly) => normalized(assembly.primary_unit) || 'unit';

function FamilyQuantity({ name, members }: { name: string; members: Assembly[] }) {
  const byUnit = sumByKey(members, unitOf, netQuantity);
  const several = members.length > 1;
  const help = [
    `${name} — ${several ? `${members.length} lines (${name} + clones):` : ''}`,
    ...members.map(
      member => `  #${member.sn ?? '?'}  ${member.name || 'Assembly'} — ${formatQuantity(netQuantity(member))} ${unitOf(member)}`,
    ),
    ...(byUnit.size > 1 ? ['', 'Mixed units — each unit totaled separately above.'] : []),
  ];
  return (
    <Badge tone="blue" title={help.join('\n')}>
      {name}: {formatQuantities(byUnit)} {several && `(${members.length}× lines)`}
    </Badge>
  );
}

function drywallModeOf(trade: Trade) {
  if (trade.is_drywall === 1) return { label: 'DW on', state: 'ON (forced)', look: 'tone-purple forced', next: null };
  if (trade.is_drywall === 0) return { label: 'DW off', state: 'OFF (forced)', look: 'tone-gray forced', next: 1 };
  return isDrywallTrade(trade)
    ? { label: 'DW auto', state: 'ON (auto-detected from name)', look: 'tone-purple', next: 0 }
    : { label: 'DW off', state: 'OFF (auto)', look: 'tone-gray', next: 0 };
}

/** The cost per unit without add-ons, wastage and minimum charges, like that of the past bids that it is compared with. */
function bareRateOf(scope: TradeTotals, unit: string): number {
  const counted = scope.assemblies.filter(({ assembly }) => !assembly.is_addon);
  const cost = sumOf(counted, ({ assembly, lines }) =>
    bareCost(
      lines.map(line => line.component),
      assembly,
    ),
  );
  return cost / scope.qtyByUnit[unit];
}

const TradeButtons = memo(({ trade }: { trade: Trade }) => {
  const editor = useEditor();
  const drywall = drywallModeOf(trade);
  return (
    <span className="head-actions" data-no-print>
      <Editable>
        <button
          type="button"
          className={`pill ${drywall.look}`}
          title={`Drywall mode — currently ${drywall.state}.\nClick to cycle: auto → off → on → auto.\n\nDrywall mode shows the L × H = sqft bar on assemblies and the ƒ formula picker on rows.`}
          onClick={() => editor.change(patchTrade(trade.client_id, { is_drywall: drywall.next }))}
        >
          {drywall.label}
        </button>
        {isDrywallTrade(trade) && <WallButtons key={trade.client_id} trade={trade} />}
        <ActionButton label="Add Assembly" icon={<Plus />} run={() => addNewAssembly(editor, trade)} />
        <IconButton label="Delete trade" danger onClick={() => confirmDeleteTrade(editor, trade)}>
          <Trash2 />
        </IconButton>
      </Editable>
    </span>
  );
});

export function TradeHead({ scope }: { scope: TradeTotals }) {
  const editor = useEditor();
  const { trade } = scope;
  const family = primaryFamily(scope);
  const measured = family.filter(assembly => netQuantity(assembly) > 0);
  return (
    <div className="trade-head in-view" style={scopeColourStyle(trade)} data-row={trade.client_id}>
      <Badge>Trade</Badge>
      <Editable>
        <Input
          className="bare"
          aria-label="Trade name"
          placeholder="Trade / Scope"
          value={trade.name}
          onChange={event => editor.change(patchTrade(trade.client_id, { name: event.target.value }))}
        />
      </Editable>
      <span className="quiet">{plural(scope.assemblies.length, 'assembly', 'assemblies')}</span>
      {measured.length > 0 && (
        <>
          <FamilyQuantity name={family[0].name || 'Primary'} members={measured} />
          <ComparableBidsBadge tradeName={trade.name} unit={unitOf(measured[0])} rateOf={() => bareRateOf(scope, unitOf(measured[0]))} />
        </>
      )}
      <TradeButtons trade={trade} />
    </div>
  );
}
