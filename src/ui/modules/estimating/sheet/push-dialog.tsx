import { dollars, formatQuantity } from '../../../../rules/values/money.ts';
import { plural } from '../../../../rules/values/text.ts';
import { ActionButton, type Column, ColumnMapper, ErrorCells, Modal, Table, toast } from '../../../kit/index.ts';
import type { QuantityRow } from '../added-rows.ts';
import type { Area, SheetEngine } from './engine.ts';
import { addressText, COLUMN_LETTERS, cellsWithErrors, type PushMapping, rowsToPush } from './grid.ts';

const FIELDS = {
  name: { label: 'Name', hint: 'Component description', required: true },
  unit: { label: 'Unit', hint: 'sqft / lf / ea / pc / ls' },
  qty: { label: 'Qty', hint: 'Numeric quantity' },
  labour_rate: { label: 'Labour rate $/u', hint: 'Per-unit labour cost' },
  material_rate: { label: 'Material rate $/u', hint: 'Per-unit material cost' },
};

const PREVIEW_COLUMNS: Column<QuantityRow & { id?: never }>[] = [
  { key: 'name', label: 'Name' },
  { key: 'unit', label: 'Unit' },
  { key: 'qty', label: 'Qty', align: 'right', as: formatQuantity },
  { key: 'labour_rate', label: 'Lab $', align: 'right', as: dollars },
  { key: 'material_rate', label: 'Mat $', align: 'right', as: dollars },
];

interface PushDialogProps {
  engine: SheetEngine;
  area: Area;
  mapping: PushMapping;
  onMap: (mapping: PushMapping) => void;
  onPush: (rows: QuantityRow[]) => void;
  onClose: () => void;
}

export function PushDialog({ engine, area, mapping, onMap, onPush, onClose }: PushDialogProps) {
  const rows = rowsToPush(engine, area, mapping);
  const columns = COLUMN_LETTERS.slice(area.left, area.right + 1).map((letter, index) => `${letter} (column ${index + 1} of range)`);
  const push = () => (rows.length > 0 ? onPush(rows) : toast.error('No rows to push — pick a range with values in the Name column'));
  return (
    <Modal
      size="lg"
      title="Push range to estimate"
      disableBackdropClose={false}
      onClose={onClose}
      onConfirm={push}
      footer={
        <>
          <span className="footer-left quiet">Creates a new "Takeoff" trade + assembly with these components.</span>
          <ActionButton label="Cancel" run={onClose} />
          <ActionButton tone="main" label={`Push ${plural(rows.length, 'row')}`} disabled={rows.length === 0} run={push} />
        </>
      }
    >
      <div className="estimating-overlay stack">
        <strong>
          Range: {addressText({ row: area.top, col: area.left })}:{addressText({ row: area.bottom, col: area.right })} ·{' '}
          {plural(rows.length, 'non-empty row')}
        </strong>
        <p className="quiet">
          Map each component field to a column in your selection. Fields you don't need can be left at any column — only Name is required.
        </p>
        <ColumnMapper fields={FIELDS} columns={columns} value={mapping} onChange={onMap} />
        <ErrorCells cells={cellsWithErrors(engine, area, mapping)} />
        <h4>Preview (first 3 rows)</h4>
        {rows.length > 0 ? (
          <Table columns={PREVIEW_COLUMNS} data={rows.slice(0, 3)} sortable={false} />
        ) : (
          <p className="quiet">No rows — pick a range with values in the Name column.</p>
        )}
      </div>
    </Modal>
  );
}
