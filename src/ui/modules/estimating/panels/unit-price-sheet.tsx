import { X } from 'lucide-react';
import { useEffect, useMemo, useRef, useState } from 'react';
import { plural } from '../../../../rules/values/text.ts';
import { sumOf } from '../../../../rules/values/values.ts';
import { ActionButton, Badge, NumberInput, SearchField, Switch, useKeys, useMayWrite } from '../../../kit/index.ts';
import { IconButton, ScopeDot } from '../controls.tsx';
import { EVERY_SCOPE, useEditor, useEditorState } from '../store.ts';
import { UnitPriceRows } from './unit-price-rows.tsx';
import { adjustRates, BULK_TARGETS, type BulkTarget, type ListedAssembly, listedAssemblies } from './unit-prices.ts';

const lineCount = (assemblies: readonly ListedAssembly[]) => sumOf(assemblies, ({ lines }) => lines.length);

function BulkBar({ scopeKey, listed }: { scopeKey: string; listed: ListedAssembly[] }) {
  const editor = useEditor();
  const [percent, setPercent] = useState<number | null>(0);
  const [target, setTarget] = useState<BulkTarget>('Both');
  const [applied, setApplied] = useState<{ scopeKey: string; text: string }>();
  useEffect(() => {
    if (!applied) return;
    const timer = setTimeout(() => setApplied(undefined), 2000);
    return () => clearTimeout(timer);
  }, [applied]);
  function apply() {
    if (!percent) return;
    editor.change(adjustRates(listed, percent, target));
    setApplied({ scopeKey, text: `Applied ${percent > 0 ? '+' : ''}${percent}% to ${plural(lineCount(listed), 'component')}` });
    setPercent(0);
  }
  return (
    <div className="bulk-bar line" data-no-print>
      Bulk adjust:
      <NumberInput live suffix="%" ariaLabel="Bulk adjust" value={percent} onChange={setPercent} />
      <Switch label="Rates to adjust" names={Object.keys(BULK_TARGETS)} value={target} onChange={name => setTarget(name as BulkTarget)} />
      <ActionButton label="Apply" disabled={!percent} run={apply} />
      <span role="status" className="text-green">
        {applied?.scopeKey === scopeKey && applied.text}
      </span>
    </div>
  );
}

/** All rates of one scope in a dense list. What is typed goes into the open estimate at once. */
export function UnitPriceSheet() {
  const editor = useEditor();
  const mayWrite = useMayWrite();
  const scopes = useEditorState(state => state.totals.tradeTotals);
  const openScope = useEditorState(state => state.scope);
  const [selectedKey, setSelectedKey] = useState(openScope);
  useEffect(() => {
    if (openScope !== EVERY_SCOPE) setSelectedKey(openScope);
  }, [openScope]);
  const scope = scopes.find(({ trade }) => trade.client_id === selectedKey) ?? scopes.at(0);
  const [filter, setFilter] = useState('');
  const listed = useMemo(() => listedAssemblies(scope, filter), [scope, filter]);
  const count = lineCount(listed);

  const close = () => editor.setState({ showsUnitPrices: false });
  useKeys({ Escape: close });
  const header = useRef<HTMLElement>(null);
  useEffect(() => header.current!.querySelector('input')!.focus(), []);

  function select(key: string) {
    setSelectedKey(key);
    setFilter('');
  }

  return (
    <section className="unit-prices" aria-label="Unit Price Sheet" data-print-area>
      <header ref={header} className="line">
        <div>
          <h2>Unit Price Sheet</h2>
          <p className="quiet" data-no-print>
            Set labour &amp; material cost per component — changes apply live
          </p>
        </div>
        <SearchField placeholder="Filter components…" value={filter} onChange={setFilter} />
        {count > 0 && <span className="quiet">{plural(count, 'component')}</span>}
        <IconButton label="Close (Esc)" onClick={close}>
          <X />
        </IconButton>
      </header>
      {scope ? (
        <>
          <div className="tabs" role="tablist">
            {scopes.map(({ trade, assemblies }) => (
              <button
                key={trade.client_id}
                type="button"
                role="tab"
                aria-selected={trade === scope.trade}
                onClick={() => select(trade.client_id)}
              >
                <ScopeDot trade={trade} /> {trade.name || 'Untitled'} {lineCount(assemblies) > 0 && <Badge>{lineCount(assemblies)}</Badge>}
              </button>
            ))}
          </div>
          {mayWrite && <BulkBar scopeKey={scope.trade.client_id} listed={listed} />}
          {scope.assemblies.length > 0 ? (
            <UnitPriceRows key={scope.trade.client_id} listed={listed} tradeName={scope.name} />
          ) : (
            <p className="nothing">No assemblies in this scope yet.</p>
          )}
        </>
      ) : (
        <p className="nothing">No scopes yet. Apply a template or add a scope from the left sidebar.</p>
      )}
      <footer className="one-line" data-no-print>
        <span className="quiet">Changes apply immediately to the estimate · Press Esc to close</span>
        {scope && (
          <>
            <ScopeDot trade={scope.trade} />
            <span className="cut">{scope.name}</span>
          </>
        )}
        <ActionButton label="Done" tone="main" run={close} />
      </footer>
    </section>
  );
}
