/** The tools that give a line its quantity from the wall: the picker, the chip under the quantity, and the S, T and Fx buttons. */
import { TriangleAlert, X } from 'lucide-react';
import { type ReactNode, useState } from 'react';
import { formulaQuantity, lineKind, shownQuantity, studLinearFeet, studPieces, studSpacingOf } from '../../../../rules/estimating/lines.ts';
import type { Assembly, Component } from '../../../../rules/estimating/tree.ts';
import { formatQuantity, roundCents } from '../../../../rules/values/money.ts';
import { num } from '../../../../rules/values/values.ts';
import { DropDown, FormField, NumberInput, option, Select } from '../../../kit/index.ts';
import { IconButton } from '../controls.tsx';

export interface LineTool {
  component: Component;
  assembly: Assembly;
  onPatch: (fields: Partial<Component>) => void;
}

export const NO_FORMULA = { calc_mode: null, calc_factor: 1, stud_spacing_in: null };

interface Mode {
  label: string;
  hint: string;
  /** Only for the modes that are formulas. */
  unit?: string;
  preview?: (factor: number) => string;
  /** Factors to pick, with their titles. A formula without them asks for a spacing. */
  presets?: [factor: number, title: string][];
}

const MODES: Record<string, Mode> = {
  manual: { label: 'Manual (user types)', hint: 'Disable auto-calc — type qty by hand.' },
  area: {
    label: 'Area: (L × H) × factor — sqft',
    hint: 'Gypsum 1-side: 1.  Both sides: 2.  Insulation: 1.',
    unit: 'sqft',
    preview: factor => `(L×H) × ${factor}`,
    presets: [
      [1, '1 side / 1 layer'],
      [2, '2 sides / both'],
      [3, '3 layers (rated)'],
      [4, '4 layers (rated)'],
    ],
  },
  length: {
    label: 'Length: L × factor — lf',
    hint: 'Top+bot sealant: 2.  Single base/casing: 1.',
    unit: 'lf',
    preview: factor => `L × ${factor}`,
    presets: [
      [1, 'Single run'],
      [2, 'Top + bot'],
    ],
  },
  length_div: {
    label: 'Length / factor — pc (ceil)',
    hint: 'Track in 10′ sticks: 10.  Top+bot @ 10′: 5.',
    unit: 'pc',
    preview: factor => `ceil(L / ${factor})`,
    presets: [10, 5, 8].map(feet => [feet, `${feet}' sticks`]),
  },
  stud_pc: {
    label: 'Stud PCS — count incl. endcap',
    hint: 'Studs across (L÷spc) +endcap, × splice if wall > stud length.',
    unit: 'pc',
    preview: () => 'studs incl. endcap',
  },
  stud_lf: {
    label: 'Stud LNFT — whole sticks to order',
    hint: 'Studs × stud length (full sticks). Set stud length on the bar.',
    unit: 'lf',
    preview: () => 'stud LF to order',
  },
  equipment: { label: 'Equipment (Unit Price — no L/M)', hint: 'Hides L + M. Single Unit Price input. For rentals, lifts, hoarding, etc.' },
};
const MODE_OPTIONS = Object.entries(MODES).map(([value, { label }]) => option(value, label));

const isStudMode = (mode: string | null) => mode === 'stud_pc' || mode === 'stud_lf';

const formulaFields = (calc_mode: string, calc_factor: number, stud_spacing_in: number | null): Partial<Component> => ({
  calc_mode,
  calc_factor,
  stud_spacing_in,
  unit: MODES[calc_mode].unit,
  qty: null,
  qty_inherits: 0,
  is_equipment: 0,
});

/** What applying the picker's values would do; no patch while a formula lacks what it needs. */
function outcomeOf(mode: string, factor: number, spacing: number, assembly: Assembly) {
  const plain = { ...NO_FORMULA, qty_inherits: 0 };
  if (mode === 'manual') {
    return { patch: { ...plain, is_equipment: 0 }, preview: "No formula — you'll type the qty in the cell.", button: 'Set to manual' };
  }
  if (mode === 'equipment')
    return { patch: { ...plain, is_equipment: 1, labour_rate: 0 }, preview: 'qty × unit price', button: 'Set to equipment' };
  const patch = formulaFields(mode, factor > 0 ? factor : 1, isStudMode(mode) ? spacing : null);
  const quantity = (isStudMode(mode) ? spacing : factor) > 0 ? formulaQuantity(patch, assembly) : undefined;
  if (quantity === undefined) {
    const hasWall = num(assembly.length_lf) > 0 && num(assembly.height_ft) > 0;
    return { preview: hasWall ? 'Fill the inputs above.' : 'Set L + H on assembly first.', button: 'Apply' };
  }
  const result = `${formatQuantity(roundCents(quantity))} ${patch.unit}`;
  return { patch, preview: `${MODES[mode].preview!(factor)} = ${result}`, button: `Apply  ${result}` };
}

export const PanelHead = ({ title, onClose }: { title: string; onClose: () => void }) => (
  <header>
    <h3>{title}</h3>
    <IconButton label="Close" onClick={onClose}>
      <X />
    </IconButton>
  </header>
);

function startingMode({ is_equipment, calc_mode, qty_inherits }: Component): string {
  if (is_equipment === 1) return 'equipment';
  if (calc_mode && Object.hasOwn(MODES, calc_mode)) return calc_mode;
  return qty_inherits ? 'area' : 'manual';
}

function QtyFormulaPicker({ component, assembly, onPatch, onClose }: LineTool & { onClose: () => void }) {
  const [mode, setMode] = useState(startingMode(component));
  const [factor, setFactor] = useState<number | null>(num(component.calc_factor) || 1);
  const [spacing, setSpacing] = useState(studSpacingOf(component, assembly) || null);
  const { patch, preview, button } = outcomeOf(mode, num(factor), num(spacing), assembly);
  const { presets, hint } = MODES[mode];
  const [length, height] = [num(assembly.length_lf), num(assembly.height_ft)];
  return (
    <form
      onSubmit={event => {
        event.preventDefault();
        if (!patch) return;
        onClose();
        onPatch(patch);
      }}
    >
      <PanelHead title="Qty formula" onClose={onClose} />
      <small className="quiet">
        Source: L {length} lf · H {height} ft{' '}
        {length > 0 && height > 0 ? `· sqft ${formatQuantity(length * height)}` : '(set L+H on the assembly)'}
      </small>
      <FormField label="Mode">
        <Select autoFocus value={mode} onChange={event => setMode(event.target.value)}>
          {MODE_OPTIONS.map(({ value, label }) => (
            <option key={value} value={value}>
              {label}
            </option>
          ))}
        </Select>
      </FormField>
      {presets && (
        <div className="factor-presets">
          <FormField label="Factor">
            <NumberInput live placeholder="1" value={factor} onChange={setFactor} />
          </FormField>
          {presets.map(([preset, title]) => (
            <button
              key={preset}
              type="button"
              className="button"
              title={title}
              aria-pressed={preset === factor}
              onClick={() => setFactor(preset)}
            >
              {preset}
            </button>
          ))}
        </div>
      )}
      {isStudMode(mode) && (
        <FormField label="Spacing (in oc)">
          <NumberInput live placeholder="—" value={spacing} onChange={setSpacing} />
        </FormField>
      )}
      <small className="quiet">{hint}</small>
      <output className="tone-purple">{preview}</output>
      <button type="submit" className="button main" disabled={!patch}>
        {button}
      </button>
      <small className="quiet">Saved on this row. Auto-recomputes when you change L, H, factor or spacing.</small>
    </form>
  );
}

interface PickerButtonProps extends LineTool {
  label: string;
  title: string;
  className: string;
  disabled?: boolean;
  children: ReactNode;
}

const PickerButton = ({ component, assembly, onPatch, children, ...button }: PickerButtonProps) => (
  <DropDown {...button} tabIndex={-1} menuClass="estimating-overlay formula-picker" face={children}>
    {close => <QtyFormulaPicker component={component} assembly={assembly} onPatch={onPatch} onClose={close} />}
  </DropDown>
);

function StudChip(tool: LineTool) {
  const { component, assembly } = tool;
  const spacing = studSpacingOf(component, assembly);
  const usualSpacing = num(assembly.stud_spacing_in_default);
  const wall = [num(assembly.length_lf), num(assembly.height_ft), spacing, num(assembly.stud_length_ft)] as const;
  const pieces = `${formatQuantity(studPieces(...wall))} pc`;
  const feet = `${formatQuantity(roundCents(studLinearFeet(...wall)))} lf`;
  const [other, title] =
    component.calc_mode === 'stud_pc'
      ? [feet, `Total stud LF to order (whole sticks at stud length)\n${pieces} → ${feet}`]
      : [pieces, `Number of studs incl. endcap\n${pieces} (cut to ${assembly.height_ft} ft)`];
  return (
    <>
      <span className="line-chip tone-purple" title={title}>
        = {other}
      </span>
      {spacing !== usualSpacing && (
        <PickerButton
          {...tool}
          label="Spacing override"
          title={`Spacing OVERRIDE: ${spacing}" oc\n(Assembly default: ${usualSpacing}" oc — click to change)`}
          className="line-chip tone-yellow"
        >
          {spacing}"oc <TriangleAlert />
        </PickerButton>
      )}
    </>
  );
}

/** Shows, under a calculated quantity, the formula that it comes from. */
export function FormulaChip(tool: LineTool) {
  const { component, assembly } = tool;
  if (isStudMode(component.calc_mode)) return <StudChip {...tool} />;
  const { length_lf: length, height_ft: height } = assembly;
  const factor = num(component.calc_factor) || 1;
  const times = factor === 1 ? '' : `×${factor}`;
  const [face, worked] = {
    area: [`L×H${times}`, `${length} × ${height} × ${factor}`],
    length: [`L${times}`, `${length} × ${factor}`],
    length_div: [`L/${factor}`, `ceil(${length} / ${factor})`],
  }[component.calc_mode as 'area' | 'length' | 'length_div'];
  const title = `${worked} = ${shownQuantity(component, assembly)} ${MODES[component.calc_mode!].unit}\nClick to change formula`;
  return (
    <PickerButton {...tool} label={`Formula ${face}`} title={title} className="line-chip tone-purple">
      {face}
    </PickerButton>
  );
}

const PICKER_HELP = `Fx — Qty formula picker:
  • Area (sqft, both sides, etc.)
  • Length (lf perimeter)
  • Length ÷ N (track pieces)
  • Stud PCS / LNFT (with spacing)
  • Equipment (unit price, no L/M)
  • Manual (you type)`;
const NEEDS_WALL = 'Enter L × H on the assembly bar to enable';

function studTitle(component: Component, assembly: Assembly): string {
  if (isStudMode(component.calc_mode)) {
    const measure = component.calc_mode === 'stud_pc' ? 'PCS' : 'LNFT';
    return `Active — STUD (${measure} @ ${studSpacingOf(component, assembly) || '—'}" oc). Click to re-apply with assembly default.`;
  }
  const spacing = num(assembly.stud_spacing_in_default);
  return spacing > 0 ? `Mark as STUD — auto LNFT at ${spacing}" oc (assembly default)` : 'Mark as STUD — set the assembly spacing first';
}

export function FormulaButtons({ enabled, ...tool }: LineTool & { enabled: boolean }) {
  const { component, assembly, onPatch } = tool;
  const { calc_mode: mode } = component;
  const isEquipment = lineKind(component, assembly) === 'equipment';
  // A line that was set to equipment in the picker keeps the picker, so that this can be reversed.
  if (isEquipment && component.is_equipment !== 1) return null;
  const isTrack = mode === 'length_div' && component.calc_factor === 10;
  const isOtherFormula = !!mode && !isTrack && !isStudMode(mode);
  const trackTitle = isTrack
    ? 'Active — TRACK (ceil(L / 10) pieces). Click to re-apply.'
    : 'Mark as TRACK — ceil(L / 10) pieces (standard 10′ stick)';
  const pickerTitle = isOtherFormula ? `Active — ${mode.toUpperCase()} formula. Click to change.` : PICKER_HELP;
  return (
    <span className="formula-buttons">
      {!isEquipment && (
        <>
          <IconButton
            tabIndex={-1}
            label="Mark as stud (LNFT @ assembly spacing)"
            title={enabled ? studTitle(component, assembly) : NEEDS_WALL}
            disabled={!enabled}
            pressed={isStudMode(mode)}
            onClick={() => onPatch(formulaFields('stud_lf', 1, num(assembly.stud_spacing_in_default) || null))}
          >
            S
          </IconButton>
          <IconButton
            tabIndex={-1}
            label="Mark as track (10' sticks)"
            title={enabled ? trackTitle : NEEDS_WALL}
            disabled={!enabled}
            pressed={isTrack}
            onClick={() => onPatch(formulaFields('length_div', 10, null))}
          >
            T
          </IconButton>
        </>
      )}
      <PickerButton
        {...tool}
        label="Open qty formula picker"
        title={enabled ? pickerTitle : `${NEEDS_WALL} formulas`}
        className={isOtherFormula ? 'icon-button active' : 'icon-button'}
        disabled={!enabled}
      >
        Fx
      </PickerButton>
    </span>
  );
}
