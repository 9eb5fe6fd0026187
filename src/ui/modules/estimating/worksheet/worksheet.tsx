import { Layers, Plus } from 'lucide-react';
import { ActionButton, EmptyState } from '../../../kit/index.ts';
import { Editable } from '../controls.tsx';
import { activeScopeOf, useEditor, useEditorState } from '../store.ts';
import { ScopeSummaryTable } from '../summary/scope-table.tsx';
import { addNewTrade } from './actions.ts';
import { RowList } from './row-list.tsx';
import { ScopeTabs } from './scope-tabs.tsx';
import { TradeHead } from './trade-head.tsx';

function OpenScope() {
  const editor = useEditor();
  const hasTrades = useEditorState(state => state.tree.trades.length > 0);
  const scope = useEditorState(activeScopeOf);
  if (!hasTrades) {
    return (
      <EmptyState
        icon={<Layers />}
        title="No trades added yet"
        message="Add a trade from the left sidebar, or create one below."
        action={
          <Editable>
            <ActionButton label="Add Trade" icon={<Plus />} run={() => addNewTrade(editor)} />
          </Editable>
        }
      />
    );
  }
  if (!scope) return <ScopeSummaryTable />;
  return (
    <>
      <TradeHead scope={scope} />
      {scope.assemblies.length > 0 ? (
        <RowList key={scope.trade.client_id} scope={scope} />
      ) : (
        <p className="worksheet-note in-view">
          No assemblies yet — click <strong>Add Assembly</strong> to start.
        </p>
      )}
    </>
  );
}

export const Worksheet = () => (
  <section className="card estimate-section worksheet" aria-label="Scope · Assemblies · Components">
    <header className="in-view">
      <h2>Scope · Assemblies · Components</h2>
      <span className="quiet">Line-item builder</span>
    </header>
    <ScopeTabs />
    <OpenScope />
  </section>
);
