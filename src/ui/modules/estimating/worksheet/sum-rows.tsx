/** The rows of an assembly that stand between its lines. */
import { Plus } from 'lucide-react';
import { memo } from 'react';
import type { ComponentLine } from '../../../../rules/estimating/lines.ts';
import type { Assembly } from '../../../../rules/estimating/tree.ts';
import { sumOf } from '../../../../rules/values/values.ts';
import { ActionButton, useMayWrite } from '../../../kit/index.ts';
import { amountOrDash, roundedCad } from '../formats.ts';
import { useEditor } from '../store.ts';
import { addLine } from './actions.ts';

const Sum = ({ label, title, text }: { label: string; title: string; text: string }) => (
  <span title={title}>
    {label} <strong>{text}</strong>
  </span>
);

export const SubgroupHead = memo(({ assembly, label }: { assembly: Assembly; label: string }) => {
  const mayWrite = useMayWrite();
  const editor = useEditor();
  return (
    <div className="in-view">
      <strong>{label}</strong>
      <button
        type="button"
        className="link"
        disabled={!mayWrite}
        title={`Add component to "${label}"`}
        onClick={() => addLine(editor, assembly, { subcategory: label })}
      >
        + Component
      </button>
    </div>
  );
});

export function SubgroupSubtotal({ label, lines, pstRate }: { label: string; lines: ComponentLine[]; pstRate: number }) {
  const sum = (amountOf: (line: ComponentLine) => number) => amountOrDash(sumOf(lines, amountOf));
  const pst = sumOf(lines, line => line.pstApplicableMaterial) * pstRate;
  return (
    <div className="in-view">
      <span title={`${label} — subgroup direct-cost subtotal`}>{label} subtotal</span>
      <Sum label="Lab:" title="Labour Direct Cost for this subgroup" text={sum(line => line.labourTotal)} />
      <Sum label="Mat:" title="Material Direct Cost for this subgroup" text={sum(line => line.materialTotal)} />
      {pst > 0 && <Sum label="Vendor PST:" title="Vendor PST for this subgroup — internal cost" text={roundedCad(pst)} />}
      <Sum label="Direct:" title="Subgroup Direct Cost = Lab + Mat (excludes Vendor PST)" text={sum(line => line.total)} />
    </div>
  );
}

interface FootProps {
  assembly: Assembly;
  labour: number;
  material: number;
  /** None in a province without PST. */
  pst?: number;
}

export const AssemblyFoot = memo(({ assembly, labour, material, pst }: FootProps) => {
  const mayWrite = useMayWrite();
  const editor = useEditor();
  return (
    <div className="in-view">
      <ActionButton label="Add Component" tone="quiet" icon={<Plus />} disabled={!mayWrite} run={() => addLine(editor, assembly)} />
      <Sum label="Labour:" title="Assembly Labour Direct Cost — pre-burden, pre-markup" text={roundedCad(labour)} />
      <Sum label="Material:" title="Assembly Material Direct Cost — pre-PST, pre-markup" text={roundedCad(material)} />
      {pst !== undefined && (
        <Sum label="Vendor PST:" title="Assembly Vendor PST — internal cost paid to supplier, not customer tax" text={roundedCad(pst)} />
      )}
      <Sum
        label="Direct Cost:"
        title="Assembly Direct Cost = Labour + Material. Vendor PST tracked separately."
        text={roundedCad(labour + material)}
      />
    </div>
  );
});
