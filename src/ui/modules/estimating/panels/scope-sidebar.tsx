import { Calculator, ChevronDown, ChevronRight, Layers, LayoutTemplate, NotebookPen, Plus, Tags, Truck, X } from 'lucide-react';
import { type ReactNode, useState } from 'react';
import { EQUIPMENT_PRESETS } from '../../../../data/estimating/equipment-presets.ts';
import { inSortOrder, newTrade, type Trade } from '../../../../rules/estimating/tree.ts';
import { plural } from '../../../../rules/values/text.ts';
import { ActionButton, Badge, confirm, FormField, Textarea, useMayWrite } from '../../../kit/index.ts';
import { insertLibraryComponent } from '../added-rows.ts';
import { IconButton, scopeColourStyle } from '../controls.tsx';
import { addTrade, patchEstimate } from '../edits.ts';
import { type Editor, EVERY_SCOPE, useEditor, useEditorState } from '../store.ts';
import { deleteTradeWithUndo } from '../worksheet/actions.ts';
import { ScopeRates } from './scope-rates.tsx';
import { SheetTemplatesPanel } from './sheet-templates.tsx';

interface SectionProps {
  label: string;
  icon: ReactNode;
  count?: number;
  startsOpen?: boolean;
  /** The section never folds, and its head does this instead. */
  onClick?: () => void;
  children: ReactNode;
}

function PanelSection({ label, icon, count, startsOpen = false, onClick, children }: SectionProps) {
  const [isOpen, setOpen] = useState(startsOpen);
  return (
    <section className="panel-section" aria-label={label}>
      <button type="button" aria-expanded={onClick ? undefined : isOpen} onClick={onClick ?? (() => setOpen(!isOpen))}>
        {onClick ? <ChevronRight className="text-blue" /> : isOpen ? <ChevronDown /> : <ChevronRight />}
        {icon}
        {label}
        {!!count && <Badge>{count}</Badge>}
      </button>
      {(onClick || isOpen) && <div>{children}</div>}
    </section>
  );
}

async function removeScope(editor: Editor, trade: Trade): Promise<void> {
  const message = 'All assemblies and components inside it will be deleted.';
  const title = `Remove scope "${trade.name || 'Untitled'}"?`;
  if (await confirm({ title, message, confirmLabel: 'Remove', danger: true })) deleteTradeWithUndo(editor, trade);
}

function ScopeList({ trades }: { trades: Trade[] }) {
  const editor = useEditor();
  const mayWrite = useMayWrite();
  const scope = useEditorState(state => state.scope);
  const entry = (key: string, content: ReactNode, tools?: ReactNode) => (
    <div key={key} className={key === scope ? 'panel-row current' : 'panel-row'}>
      <button type="button" aria-current={key === scope} onClick={() => editor.openScope(key)}>
        {content}
      </button>
      {tools && <span className="row-tools">{tools}</span>}
    </div>
  );
  return (
    <>
      <div className="panel-row">
        <div className="panel-note">Active scopes in this estimate</div>
        <IconButton label="Add blank scope" disabled={!mayWrite} onClick={() => editor.change(addTrade(newTrade()))}>
          <Plus />
        </IconButton>
      </div>
      {inSortOrder(trades).map(trade =>
        entry(
          trade.client_id,
          <>
            <span className="stripe" style={scopeColourStyle(trade)} />
            <span className="cut" title={trade.name}>
              {trade.name || 'Untitled'}
            </span>
          </>,
          <IconButton label="Remove scope from estimate" danger disabled={!mayWrite} onClick={() => removeScope(editor, trade)}>
            <X />
          </IconButton>,
        ),
      )}
      {trades.length > 0 ? entry(EVERY_SCOPE, 'All Scopes') : <p className="panel-note">No scopes yet.</p>}
    </>
  );
}

function EquipmentList() {
  const editor = useEditor();
  const mayWrite = useMayWrite();
  return (
    <>
      <p className="panel-note">Click to insert into the active scope. Rates default to $0 — fill in rental costs after inserting.</p>
      {EQUIPMENT_PRESETS.map(preset => (
        <div key={preset.name} className="panel-row">
          <button
            type="button"
            disabled={!mayWrite}
            onClick={() => insertLibraryComponent(editor, { ...preset, subcategory: 'Equipment' })}
          >
            <span className="cut">{preset.name}</span>
            <small>{preset.unit.toUpperCase()}</small>
          </button>
        </div>
      ))}
    </>
  );
}

/** All three are printed. The estimate's `notes` are internal and are edited on the cover sheet. */
const BID_TERMS = [
  {
    field: 'assumptions',
    label: 'Assumptions',
    placeholder: '• Pricing based on 5,000 sqft minimum\n• All work during regular business hours\n• Owner to supply structural drawings',
  },
  {
    field: 'exclusions',
    label: 'Out of Scope / Exclusions',
    placeholder: '• Engineering and permit fees\n• Hazardous material abatement\n• Work above 10 storeys',
  },
  { field: 'general_notes', label: 'General Notes', placeholder: 'Any other notes for this estimate…' },
] as const;

function BidTerms() {
  const mayWrite = useMayWrite();
  const editor = useEditor();
  const estimate = useEditorState(state => state.tree.estimate);
  return (
    <>
      <p className="panel-note">These sections appear at the bottom of the printed estimate.</p>
      <div className="panel-form">
        {BID_TERMS.map(({ field, label, placeholder }) => (
          <FormField key={field} label={label}>
            <Textarea
              rows={5}
              autoGrow={false}
              readOnly={!mayWrite}
              placeholder={placeholder}
              value={estimate[field] ?? ''}
              onChange={event => editor.change(patchEstimate({ [field]: event.target.value }))}
            />
          </FormField>
        ))}
      </div>
    </>
  );
}

export function ScopeSidebar() {
  const editor = useEditor();
  const trades = useEditorState(state => state.tree.trades);
  const openPriceSheet = () => editor.setState({ showsUnitPrices: true });
  return (
    <>
      <PanelSection label="Scope" icon={<Layers />} count={trades.length} startsOpen>
        <ScopeList trades={trades} />
      </PanelSection>
      <PanelSection label="Labour Rates" icon={<Calculator />} startsOpen>
        <ScopeRates />
      </PanelSection>
      <PanelSection label="Equipment" icon={<Truck />}>
        <EquipmentList />
      </PanelSection>
      <PanelSection label="Pricing Library" icon={<Tags />} onClick={openPriceSheet}>
        <p className="panel-note">
          Set labour &amp; material unit costs for every component in this estimate.
          {trades.length > 0 && ` Filtered to ${plural(trades.length, 'trade')} in this estimate.`}
        </p>
        <ActionButton label="Open Price Sheet" run={openPriceSheet} />
      </PanelSection>
      <PanelSection label="Estimate Templates" icon={<LayoutTemplate />}>
        <SheetTemplatesPanel />
      </PanelSection>
      <PanelSection label="Notes / Bid Terms" icon={<NotebookPen />}>
        <BidTerms />
      </PanelSection>
    </>
  );
}
