import type { ReactNode } from 'react';
import type { Id } from '../../../../contract/operation.ts';
import { TRADE_PRESETS } from '../../../../data/estimating/trade-presets.ts';
import { type Assembly, type Component, componentsOf, DEFAULT_SCOPE_COLOUR, type Trade } from '../../../../rules/estimating/tree.ts';
import { api } from '../../../api.ts';
import { act, type Field, Fields, FormDialog, pick, showDialog, text, useForm } from '../../../kit/index.ts';
import { byKey } from '../edits.ts';
import type { Editor } from '../store.ts';
import { templateLineOf } from './templates.ts';

interface Draft {
  id: Id;
  name: string;
  trade: string;
  description: string;
  isDefault: boolean;
  includesRates: boolean;
}

interface Source {
  trade: Trade;
  assembly: Assembly;
  components: Component[];
}

const FIELDS: Field<Draft>[] = [
  text('name', 'Template Name', { required: 'Give the template a name', placeholder: 'e.g. ACM Wall — Type A Commercial', wide: true }),
  pick(
    'trade',
    'Trade',
    TRADE_PRESETS.map(({ name }) => name),
    { required: 'Pick or type a trade', placeholder: 'Pick or type any trade (e.g. Cladding, Concrete, Custom)', wide: true },
  ),
  text('description', 'Description', { rows: 2, placeholder: 'When to use this template, scope notes…', wide: true }),
];

const templateOf = ({ name, trade: tradeName, description, isDefault, includesRates }: Draft, { trade, assembly, components }: Source) => ({
  template: {
    trade_name: tradeName.trim(),
    template_name: name,
    description: description.trim() || null,
    color: trade.color || DEFAULT_SCOPE_COLOUR,
    is_default: Number(isDefault),
    default_oh_pct: 10,
    default_profit_pct: 10,
    default_contingency_pct: 5,
    default_validity_days: 30,
  },
  assemblies: [
    {
      client_id: 'a1',
      sort_order: 0,
      name: assembly.name || 'Assembly',
      tag: assembly.tag || '',
      primary_unit: assembly.primary_unit || 'sqft',
      notes: assembly.notes || '',
    },
  ],
  components: components.map((line, sort_order) => ({ ...templateLineOf(line, includesRates), client_assembly_id: 'a1', sort_order })),
});

function SaveTemplateDialog({ source, onClose }: { source: Source; onClose: () => void }) {
  const { components } = source;
  const assemblyName = source.assembly.name || 'Assembly';
  const form = useForm<Draft>(
    { name: `${assemblyName} — Standard`, trade: source.trade.name, description: '', isDefault: false, includesRates: true },
    {
      fields: FIELDS,
      checks: [[() => components.length > 0, 'This assembly has no components to save']],
      save: draft =>
        act(() => api.saveTradeTemplate(templateOf(draft as Draft, source)), {
          done: `Template "${draft.name}" saved`,
          failed: 'Failed to save template',
        }),
      closed: onClose,
    },
  );
  const checkbox = (key: 'isDefault' | 'includesRates', label: ReactNode) => (
    <label className="one-line">
      <input type="checkbox" checked={form.draft[key]} onChange={event => form.set({ [key]: event.target.checked })} />
      {label}
    </label>
  );
  return (
    <FormDialog form={form} title="Save as Template" saveLabel="Save Template">
      <div className="estimating-overlay stack">
        <p>
          This will save <strong>"{assemblyName}"</strong> ({components.length} components) as a reusable template under{' '}
          <strong>{form.draft.trade}</strong>. Templates are global — available in every project.
        </p>
        <div>
          <Fields form={form} of={FIELDS} />
        </div>
        {checkbox(
          'isDefault',
          <span>
            Set as <strong>default</strong> template for "{form.draft.trade}"
          </span>,
        )}
        {checkbox('includesRates', 'Include current labour & material rates as default pricing')}
        {components.length > 0 && (
          <div>
            <h4>Components in this template ({components.length})</h4>
            <ul className="template-lines">
              {components.map(({ client_id, name, unit }) => (
                <li key={client_id}>
                  <span className="cut">{name || '— unnamed —'}</span>
                  <small>{unit?.toUpperCase()}</small>
                </li>
              ))}
            </ul>
          </div>
        )}
      </div>
    </FormDialog>
  );
}

export function saveAssemblyAsTemplate(editor: Editor, assembly: Assembly): void {
  const { tree } = editor.getState();
  const source = { trade: byKey(tree.trades, assembly.client_trade_id)!, assembly, components: componentsOf(tree, assembly.client_id) };
  showDialog(close => <SaveTemplateDialog source={source} onClose={() => close()} />);
}
