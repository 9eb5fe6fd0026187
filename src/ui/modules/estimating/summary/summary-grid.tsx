import { type RefObject, useEffect, useRef, useState } from 'react';
import {
  allocateScopeBid,
  calcScopeTotals,
  type EstimateTotals,
  scopeBidPrices,
  type TradeTotals,
} from '../../../../rules/estimating/calculation.ts';
import { formatQuantity } from '../../../../rules/values/money.ts';
import { Badge, useDrawsEveryRow } from '../../../kit/index.ts';
import { Editable, ScopeDot, Section, scopeColourStyle } from '../controls.tsx';
import { amountOrDash, formatQuantities, roundedCad } from '../formats.ts';
import { activeScopeOf, type EditorState, useEditor } from '../store.ts';
import { BidSummary } from './bid-summary.tsx';
import { OverheadPanel } from './overhead-panel.tsx';

function ScopeUnitRates({ scope }: { scope: TradeTotals }) {
  const quantity = scope.dominantQty;
  const unit = scope.primaryUnit || 'unit';
  const perUnit = (amount: number) => `$${(amount / quantity).toFixed(2)}`;
  const cells = {
    'Scope Qty': `${formatQuantity(Math.round(quantity))} ${unit}`,
    [`Labour / ${unit}`]: perUnit(scope.labour),
    [`Material / ${unit}`]: perUnit(scope.material),
    [`Total / ${unit}`]: perUnit(scope.total),
  };
  return (
    <section className="card unit-rates" aria-label="Unit Rates">
      <h3>
        <ScopeDot trade={scope.trade} /> {scope.name} <span className="quiet">Unit Rates</span>
      </h3>
      <dl>
        {Object.entries(cells).map(([label, text]) => (
          <div key={label}>
            <dt>{label}</dt>
            <dd>{quantity > 0 ? text : '—'}</dd>
          </div>
        ))}
      </dl>
      {!(quantity > 0) && <small className="quiet">Enter assembly quantities to see per-unit rates</small>}
    </section>
  );
}

const Figure = ({ label, help, text }: { label: string; help: string; text: string }) => (
  <div className="summary-line" title={help}>
    <span>{label}</span>
    <span>{text}</span>
  </div>
);

function ScopeBreakdown({ scope, totals }: { scope: TradeTotals; totals: EstimateTotals }) {
  const { pstAmount } = allocateScopeBid(scope, totals.summary);
  return (
    <div className="scope-breakdown">
      <div className="line">
        <h3>Scope — {scope.name || 'Active'}</h3>
        <span className="small text-yellow">Filtered · 1 of {totals.tradeTotals.length} scopes shown</span>
      </div>
      <div style={scopeColourStyle(scope.trade)}>
        <Figure
          label={scope.name}
          help="Total measured qty for the scope's primary unit (excluding add-ons)"
          text={formatQuantities(Object.entries(scope.qtyByUnit)) || '—'}
        />
        <Figure label="Labour" help="Labour Direct Cost" text={amountOrDash(scope.labour)} />
        <Figure label="Material" help="Material Direct Cost (wastage included)" text={amountOrDash(scope.material)} />
        {totals.showPstColumn && (
          <Figure label="Vendor PST" help="Vendor PST — internal, not customer tax" text={amountOrDash(pstAmount)} />
        )}
        <Figure label="Internal Cost" help="Internal Cost = Labour + Material" text={roundedCad(scope.total)} />
        <Figure
          label="Sell Price"
          help="Sell Price = Internal Cost × markup ratio + own Vendor PST"
          text={roundedCad(scopeBidPrices(totals).get(scope))}
        />
      </div>
    </div>
  );
}

/** Debounce in milliseconds before a summary that is out of view follows the edits. */
const TYPING_PAUSE = 300;

/**
 * The editor's state. Out of view, updates after line edits are debounced, since rendering takes a third of the time of a keystroke.
 * A printout shows the latest.
 */
function useStateWhenSeen(element: RefObject<HTMLElement | null>): EditorState {
  const editor = useEditor();
  const [state, setState] = useState(editor.getState);
  useEffect(() => {
    let isInSight = true;
    let timer: number | undefined;
    const catchUp = () => setState(editor.getState());
    const observer = new IntersectionObserver(entries => {
      isInSight = entries.at(-1)!.isIntersecting;
      catchUp();
    });
    observer.observe(element.current!);
    const unsubscribe = editor.subscribe(({ totals, tree, scope }, before) => {
      if (totals === before.totals && scope === before.scope) return;
      clearTimeout(timer);
      const areLinesEdited = tree.components !== before.tree.components || tree.assemblies !== before.tree.assemblies;
      if (areLinesEdited && !isInSight) timer = window.setTimeout(catchUp, TYPING_PAUSE);
      else catchUp();
    });
    return () => {
      observer.disconnect();
      unsubscribe();
      clearTimeout(timer);
    };
  }, [editor, element]);
  return useDrawsEveryRow() ? editor.getState() : state;
}

/** The summary below the worksheet. While a scope is open, the bid summary covers that scope alone. */
export function SummaryGrid() {
  const element = useRef<HTMLDivElement>(null);
  const state = useStateWhenSeen(element);
  const { totals } = state;
  const { estimate } = state.tree;
  const scope = activeScopeOf(state);
  const isItemised = estimate.oh_mode === 'component';
  const tag = scope ? (
    <Badge tone="yellow" title={'Showing only the active scope. Click "All Scopes" tab to see the full estimate.'}>
      {scope.name.slice(0, 24) || 'Scope'}
    </Badge>
  ) : (
    <Badge tone="blue" title="Showing the full estimate total across every scope.">
      All Scopes
    </Badge>
  );
  return (
    <div ref={element} className="stack">
      {scope && <ScopeUnitRates scope={scope} />}
      <div className="summary-grid">
        {(isItemised || scope) && (
          <div>
            {isItemised && (
              <Section title="Overhead — Itemized">
                <Editable>
                  <OverheadPanel totals={totals} />
                </Editable>
              </Section>
            )}
            {scope && (
              <Section title="Scope Breakdown" aside={<Badge tone="yellow">Active scope only</Badge>}>
                <ScopeBreakdown scope={scope} totals={totals} />
              </Section>
            )}
          </div>
        )}
        <Section title="Final Bid Summary" aside={tag}>
          <BidSummary estimate={estimate} totals={scope ? calcScopeTotals(estimate, totals, [scope]) : totals} isOneScope={!!scope} />
        </Section>
      </div>
    </div>
  );
}
