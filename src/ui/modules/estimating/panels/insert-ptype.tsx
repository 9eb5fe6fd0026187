import { useEffect, useRef, useState } from 'react';
import type { TradeTemplate } from '../../../../contract/estimating-library.ts';
import type { Id } from '../../../../contract/operation.ts';
import { netWallArea } from '../../../../rules/estimating/lines.ts';
import { newAssembly, type Trade } from '../../../../rules/estimating/tree.ts';
import { formatQuantity, roundMoney } from '../../../../rules/values/money.ts';
import { num } from '../../../../rules/values/values.ts';
import type { Row } from '../../../../schema/tables.ts';
import { api } from '../../../api.ts';
import { ActionButton, act, FormField, Input, Modal, NumberInput, toast, useRead } from '../../../kit/index.ts';
import { addAssemblies } from '../edits.ts';
import { useEditor } from '../store.ts';
import { templatesOfTrade } from './templates.ts';
import { wallLines } from './walls.ts';

const MEASURES = {
  length_lf: { label: 'Length (LF)', placeholder: '124', title: undefined },
  height_ft: { label: 'Height (ft)', placeholder: '9', title: undefined },
  openings_count: {
    label: 'Openings (count)',
    placeholder: '0',
    title: 'Doors + windows ≥ 4 sf. Smaller → leave at 0 (cut & patch in field).',
  },
  openings_avg_sf: { label: 'Avg sf / opening', placeholder: '21', title: "Door 3'×7' = 21 · Window 3'×5' = 15 · Sliding door 6'×7' = 42" },
};

type Measure = keyof typeof MEASURES;
/** Null unless the value is positive. */
type Wall = Record<Measure, number | null>;

function calculationLabel({ calc_mode, calc_factor, stud_spacing_in, unit }: Row<'template_components'>): string {
  const factor = num(calc_factor) || 1;
  const times = factor > 1 ? `×${factor}` : '';
  const spacing = `${stud_spacing_in ?? '?'}″oc`;
  const labels: Record<string, string> = {
    area: `L×H${times}`,
    length: `L${times}`,
    length_div: `L/${factor}`,
    stud_pc: `${spacing} pc`,
    stud_lf: `${spacing} lf`,
  };
  return labels[calc_mode ?? ''] ?? unit ?? '';
}

function AreaBox({ wall }: { wall: Wall }) {
  const product = (a: unknown, b: unknown) => `${formatQuantity(a)} × ${formatQuantity(b)} = ${formatQuantity(num(a) * num(b))} sqft`;
  return (
    <dl className="area-box">
      <dt>Gross L × H</dt>
      <dd>{product(wall.length_lf, wall.height_ft)}</dd>
      {wall.openings_count && wall.openings_avg_sf && (
        <>
          <dt>− Openings</dt>
          <dd>{product(wall.openings_count, wall.openings_avg_sf)}</dd>
        </>
      )}
      <dt className="strong">Net sqft</dt>
      <dd className="strong">{formatQuantity(netWallArea(wall))} sqft</dd>
    </dl>
  );
}

const TemplateLines = ({ components }: Pick<TradeTemplate, 'components'>) => (
  <div>
    <h4>Components ({components.length})</h4>
    <ul className="template-lines">
      {components.map((line, index) => (
        <li key={line.id}>
          <small>#{index + 1}</small>
          <span className="cut">{line.name}</span>
          <small>{calculationLabel(line)}</small>
        </li>
      ))}
      {components.length === 0 && <li className="quiet">Template has no components.</li>}
    </ul>
  </div>
);

export function InsertPTypeDialog({ trade, onClose }: { trade: Trade; onClose: () => void }) {
  const editor = useEditor();
  const { data: allTemplates = [], loading, error } = useRead(api.listTradeTemplates);
  const templates = templatesOfTrade(allTemplates, trade.name);
  useEffect(() => {
    if (error) toast.error('Failed to load templates');
  }, [error]);
  const [template, setTemplate] = useState<TradeTemplate>();
  const [wall, setWall] = useState<Wall>({ length_lf: null, height_ft: null, openings_count: null, openings_avg_sf: null });
  const [level, setLevel] = useState('');
  const [tag, setTag] = useState('');

  const lastPicked = useRef<Id>(undefined);
  async function pick(id: Id) {
    lastPicked.current = id;
    const read = await act(() => api.getTradeTemplate(id), { failed: 'Failed to load template details' });
    if (!read.ok || id !== lastPicked.current) return;
    if (!read.value) return toast.error('Failed to load template details');
    setTemplate(read.value);
    setTag(read.value.template_name);
  }
  const fields = useRef<HTMLDivElement>(null);
  useEffect(() => {
    if (template) fields.current!.querySelector('input')!.focus();
  }, [template]);

  const name = template?.template_name || 'P-type';
  const nameWithHeight = wall.height_ft ? `${name} @ ${wall.height_ft}'` : name;
  const canInsert = !!(template && wall.length_lf && wall.height_ft);
  function insert() {
    if (!canInsert) return;
    const [first] = template.assemblies;
    if (!first) return toast.error('Template has no assemblies');
    const area = netWallArea(wall);
    const assembly = newAssembly({
      ...wall,
      name: first.name || name,
      tag: tag.trim() || nameWithHeight,
      primary_qty: roundMoney(area),
      level: level.trim() || null,
      notes: first.notes || null,
    });
    const components = wallLines(template.components.filter(line => line.assembly_id === first.id));
    editor.change(addAssemblies(trade.client_id, [{ assembly, components }]));
    toast.success(`Inserted ${nameWithHeight} = ${formatQuantity(area)} sqft`);
    onClose();
  }

  return (
    <Modal
      size="lg"
      title={`Insert P-Type — ${trade.name || 'Trade'}`}
      onClose={onClose}
      onConfirm={insert}
      footer={
        <>
          <ActionButton label="Cancel" run={onClose} />
          <ActionButton tone="main" label={`Insert ${nameWithHeight}`} disabled={!canInsert} run={insert} />
        </>
      }
    >
      <div className="estimating-overlay ptype">
        <div className="ptype-list">
          <h4>Saved P-types</h4>
          {loading && <p className="quiet">Loading…</p>}
          {!loading && templates.length === 0 && (
            <p className="quiet">
              No templates yet for this trade.
              <br />
              Build a P1 assembly first, then click <strong>Save as Template</strong> on its row.
            </p>
          )}
          {templates.map(({ id, template_name, description, is_default }) => (
            <button key={id} type="button" aria-pressed={id === template?.id} onClick={() => pick(id)}>
              {is_default ? `★ ${template_name}` : template_name}
              {description && (
                <small className="cut" title={description}>
                  {description}
                </small>
              )}
            </button>
          ))}
        </div>
        {template ? (
          <div className="stack">
            <div ref={fields} className="ptype-fields">
              {(Object.keys(MEASURES) as Measure[]).map(key => (
                <div key={key} title={MEASURES[key].title}>
                  <FormField label={MEASURES[key].label}>
                    <NumberInput
                      live
                      placeholder={MEASURES[key].placeholder}
                      value={wall[key]}
                      onChange={value => setWall(now => ({ ...now, [key]: num(value) > 0 ? value : null }))}
                    />
                  </FormField>
                </div>
              ))}
              <FormField label="Floor / Area (optional)">
                <Input
                  placeholder="Floor 1"
                  title="Free-text grouping — drives per-floor subtotals (Floor 1, Floor 2, …)"
                  value={level}
                  onChange={event => setLevel(event.target.value)}
                />
              </FormField>
              <FormField label="Tag (auto)">
                <Input
                  placeholder={nameWithHeight}
                  title="Drawing-callout tag. Auto-suggested as 'P1 @ 9'' from template + height."
                  value={tag}
                  onChange={event => setTag(event.target.value)}
                />
              </FormField>
            </div>
            <AreaBox wall={wall} />
            <TemplateLines components={template.components} />
          </div>
        ) : (
          <p className="quiet">← Pick a P-type to see its component list and enter dimensions.</p>
        )}
      </div>
    </Modal>
  );
}
