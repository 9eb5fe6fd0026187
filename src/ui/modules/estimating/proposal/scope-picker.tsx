import { useState } from 'react';
import { formatWholeDollars } from '../../../../rules/values/money.ts';
import { plural } from '../../../../rules/values/text.ts';
import { sumOf, toggled } from '../../../../rules/values/values.ts';
import { ActionButton, Modal, showDialog } from '../../../kit/index.ts';
import type { Editor } from '../store.ts';
import { pickableScopes } from './rules.ts';

interface ScopePickerProps {
  scopes: ReturnType<typeof pickableScopes>;
  /** With the ticked names, or none when the dialog was cancelled. */
  onClose: (names?: string[]) => void;
}

function ProposalScopePicker({ scopes, onClose }: ScopePickerProps) {
  // By name, so scopes of one name go together.
  const [ticked, setTicked] = useState<string[]>([]);
  const toggle = (name: string) => setTicked(toggled(ticked, name));
  const chosen = scopes.filter(({ name }) => ticked.includes(name));
  const isEmpty = chosen.length === 0;
  const count = plural(chosen.length, 'scope');
  return (
    <Modal
      title="Select scopes for this proposal"
      onClose={() => onClose()}
      onConfirm={() => !isEmpty && onClose(ticked)}
      footer={
        <>
          <dl className="footer-left">
            <dt className="quiet small">Selected total (FINAL BID PRICE — incl. OH / Contingency / Profit)</dt>
            <dd className="strong">{formatWholeDollars(sumOf(chosen, scope => scope.bidPrice))}</dd>
          </dl>
          <ActionButton label="Cancel" run={() => onClose()} />
          <ActionButton
            tone="main"
            label={isEmpty ? 'Pick at least one scope' : `Generate Proposal (${count}) →`}
            hint={isEmpty ? 'Tick at least one scope first' : `Generate proposal containing ${count}`}
            disabled={isEmpty}
            run={() => onClose(ticked)}
          />
        </>
      }
    >
      <div className="proposal-dialog stack">
        <p className="quiet">
          Tick one or more scopes — only the ones you check will appear in the client-facing proposal. Pick multiple if your bid covers
          several scopes.
        </p>
        <div className="line">
          <output className={isEmpty ? 'grow quiet' : 'grow strong text-blue'}>
            {chosen.length} of {plural(scopes.length, 'scope')} selected
          </output>
          <ActionButton
            tone="quiet"
            label="Select all"
            disabled={!isEmpty && chosen.length === scopes.length}
            run={() => setTicked([...new Set(scopes.map(({ name }) => name))])}
          />
          <ActionButton tone="quiet" label="Clear" disabled={isEmpty} run={() => setTicked([])} />
        </div>
        <div className="rows">
          {scopes.length === 0 && <p className="quiet">This estimate has no scopes / trades yet. Add some, then come back.</p>}
          {scopes.map(({ key, name, componentCount, bidPrice }) => (
            <label key={key}>
              <input type="checkbox" checked={ticked.includes(name)} onChange={() => toggle(name)} />
              <span className="grow cut strong">{name || 'Unnamed'}</span>
              <span className="quiet">{plural(componentCount, 'component')}</span>
              <span className="amount">{formatWholeDollars(bidPrice)}</span>
            </label>
          ))}
        </div>
      </div>
    </Modal>
  );
}

/** Asks for the scopes, then shows the builder in place of the estimate. */
export async function openProposalBuilder(editor: Editor): Promise<void> {
  const scopes = pickableScopes(editor.getState().totals);
  const proposalScopes = await showDialog<string[]>(close => <ProposalScopePicker scopes={scopes} onClose={close} />);
  if (proposalScopes) editor.setState({ view: 'proposal', proposalScopes });
}
