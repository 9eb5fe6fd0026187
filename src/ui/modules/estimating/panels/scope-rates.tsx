import { memo } from 'react';
import { allocateScopeBid, type TradeTotals } from '../../../../rules/estimating/calculation.ts';
import { dollars, numberFormat, roundMoney } from '../../../../rules/values/money.ts';
import { normalized, sumOf } from '../../../../rules/values/values.ts';
import { ScopeDot } from '../controls.tsx';
import { useEditorState } from '../store.ts';

const quantityText = (quantity: number, unit: string) => `${numberFormat('en-CA', 0, 1).format(quantity)} ${unit}`;

const Amounts = ({ of }: { of: Record<string, string> }) => (
  <dl>
    {Object.entries(of).map(([label, text]) => (
      <div key={label}>
        <dt>{label}</dt>
        <dd>{text}</dd>
      </div>
    ))}
  </dl>
);

/** Returns plain values, so that `memo` renders only scopes whose figures changed: every edit creates new totals for all of them. */
function ratesOf(scope: TradeTotals, bidPrice: number) {
  const unit = scope.primaryUnit || 'unit';
  const quantity = scope.dominantQty;
  const perUnit = (amount: number) => (quantity > 0 ? roundMoney(amount / quantity) : 0);
  const others = Object.entries(scope.qtyByUnit).filter(([other]) => scope.isMixedUnits && other !== normalized(unit));
  return {
    trade: scope.trade,
    unit,
    quantity,
    otherQuantities: others.map(([other, amount]) => quantityText(amount, other)).join(' + '),
    labour: perUnit(scope.labour),
    material: perUnit(scope.material),
    bid: perUnit(bidPrice),
  };
}

const ScopeBlock = memo(({ trade, unit, quantity, otherQuantities, labour, material, bid }: ReturnType<typeof ratesOf>) => {
  const rate = (amount: number) => `$${amount.toFixed(2)}/${unit}`;
  return (
    <div className="rate-block">
      <div className="one-line">
        <ScopeDot trade={trade} />
        <strong className="cut">{trade.name || 'Untitled'}</strong>
        {quantity > 0 && <small>{quantityText(quantity, unit)}</small>}
      </div>
      {otherQuantities && (
        <small
          title={`Mixed-unit scope — rate is total $ ÷ ${unit} qty (includes ancillary lf/ea components rolled into the per-${unit} rate)`}
        >
          <span className="text-yellow">all-in /{unit}</span> includes {otherQuantities}
        </small>
      )}
      {quantity > 0 ? (
        <Amounts
          of={{ Labour: rate(labour), Material: rate(material), Cost: rate(roundMoney(labour + material)), 'Bid Price': rate(bid) }}
        />
      ) : (
        <small>set qty to see $/unit</small>
      )}
    </div>
  );
});

/** Each scope's cost and bid price per unit of its main quantity. */
export function ScopeRates() {
  const { tradeTotals, summary } = useEditorState(state => state.totals);
  const labour = roundMoney(sumOf(tradeTotals, scope => scope.labour));
  const material = roundMoney(sumOf(tradeTotals, scope => scope.material));
  const cost = roundMoney(labour + material);
  return (
    <>
      {tradeTotals.length === 0 ? (
        <p className="panel-note">Add scopes &amp; set quantities to see rates.</p>
      ) : (
        <div className="panel-note rate-heads">
          <span>Scope</span>
          <span>Lab/unit</span>
          <span>Tot/unit</span>
        </div>
      )}
      {tradeTotals.map(scope => (
        <ScopeBlock key={scope.trade.client_id} {...ratesOf(scope, allocateScopeBid(scope, summary).bidPrice)} />
      ))}
      {tradeTotals.length > 1 && (
        <div className="rate-block">
          <strong>All Scopes</strong>
          <Amounts
            of={{
              Labour: dollars(labour),
              Material: dollars(material),
              'Cost Subtotal': dollars(cost),
              'FINAL BID PRICE': dollars(roundMoney(summary.finalTotal) || cost),
            }}
          />
        </div>
      )}
      <p className="panel-note">OT/DT rates can be set per component.</p>
    </>
  );
}
