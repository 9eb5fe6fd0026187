import { useEffect, useRef, useState } from 'react';
import type { LengthUnit } from '../../../../contract/tile.ts';
import { readNumber } from '../../../../rules/values/read-number.ts';
import { FormField, Input, Select, toast, useBusy } from '../../../kit/index.ts';
import { UNIT_DEFS } from './plane/measurements.ts';
import type { Pending } from './plane/tools.ts';
import { useEngine } from './use-engine.ts';
import type { TileEngine } from './view/engine.ts';

interface UnitSelectProps {
  label: string;
  value: LengthUnit;
  onChange(unit: LengthUnit): void;
}

export const UnitSelect = ({ label, value, onChange }: UnitSelectProps) => (
  <Select aria-label={label} title={label} value={value} onChange={event => onChange(event.target.value as LengthUnit)}>
    {Object.keys(UNIT_DEFS).map(unit => (
      <option key={unit}>{unit}</option>
    ))}
  </Select>
);

const QUESTIONS: Record<Pending['asks'], { label: string; button: string }> = {
  length: { label: 'Known length', button: 'Set Scale' },
  depth: { label: 'Depth', button: 'Add Volume' },
  text: { label: 'Text', button: 'Add Text' },
};

/** Passes the input to the tools. Resolves to a validation error, if any. */
async function answer({ tools }: TileEngine, asks: Pending['asks'], typed: string, unit: LengthUnit): Promise<string | undefined> {
  if (asks === 'text') return typed.trim() ? void (await tools.resolveText(typed.trim())) : 'Type the text';
  // "12 6", meant as feet and inches, would be read as 126.
  const value = /\s/.test(typed.trim()) ? undefined : readNumber(typed);
  if (!value || value < 0) return 'Enter a number above zero, such as 12.5';
  if (asks === 'depth') await tools.resolveVolumeDepth(value, unit);
  else if (tools.resolveCalibration(value, unit)?.ok === false) toast.error('Both ends lie on the same point. Click them again.');
  return undefined;
}

/** Not a dialog: the dimension that is to be typed stands on the drawing, which must stay in sight. */
function PromptForm({ engine, pending }: { engine: TileEngine; pending: Pending }) {
  const { asks } = pending;
  const field = useRef<HTMLInputElement>(null);
  const [typed, setTyped] = useState('');
  const [unit, setUnit] = useState(engine.unit);
  const [error, setError] = useState<string>();
  // biome-ignore lint/correctness/useExhaustiveDependencies: each new press asks again.
  useEffect(() => field.current!.focus(), [pending]);

  const [submit] = useBusy(async () => {
    setError(await answer(engine, asks, typed, unit));
    engine.changed();
  });
  return (
    <form
      className="card takeoff-prompt"
      aria-label={QUESTIONS[asks].label}
      onSubmit={event => {
        event.preventDefault();
        void submit();
      }}
      onKeyDown={event => event.key === 'Escape' && engine.cancelCurrent()}
    >
      <FormField label={QUESTIONS[asks].label} error={error}>
        <Input ref={field} autoComplete="off" value={typed} onChange={event => setTyped(event.target.value)} />
      </FormField>
      {asks !== 'text' && <UnitSelect label="Unit" value={unit} onChange={setUnit} />}
      <button type="button" className="button" onClick={() => engine.cancelCurrent()}>
        Cancel
      </button>
      <button type="submit" className="button main">
        {QUESTIONS[asks].button}
      </button>
    </form>
  );
}

/** Asks for what a tool is waiting for: a known length, a depth or a text. */
export function Prompt({ engine }: { engine: TileEngine }) {
  const pending = useEngine(engine, ({ tools }) => tools.pending);
  return pending ? <PromptForm key={pending.asks} engine={engine} pending={pending} /> : null;
}
