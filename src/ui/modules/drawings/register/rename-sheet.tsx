import { trimmed } from '../../../../rules/values/values.ts';
import type { Row } from '../../../../schema/tables.ts';
import { api } from '../../../api.ts';
import { act, choice, choices, type Field, Fields, FormDialog, Input, type OwnProps, own, text, useForm } from '../../../kit/index.ts';

type Sheet = Row<'drawing_sheets'>;
/** `useForm` expects a numeric id, but a sheet's id is a string, so the draft leaves it out. */
type Naming = Pick<Sheet, 'sheet_number' | 'sheet_title' | 'discipline'> & { id: number };

const DISCIPLINES = choices(['Architectural', 'Structural', 'Mechanical', 'Electrical', 'Civil', 'Landscape', 'Other']);

const SheetNumber = ({ id, value, onChange }: OwnProps<Naming, string>) => (
  <Input id={id} className="sheet-number-field" placeholder="e.g. A-101" value={value} onChange={event => onChange(event.target.value)} />
);

const FIELDS: Field<Naming>[] = [
  own('sheet_number', 'Sheet Number', SheetNumber, { wide: true }),
  text('sheet_title', 'Title', { wide: true, placeholder: 'e.g. Ground Floor Plan' }),
  choice('discipline', 'Discipline', DISCIPLINES, { wide: true, placeholder: '— None —' }),
];

export function RenameSheet({ sheet: { id, sheet_number, sheet_title, discipline }, close }: { sheet: Sheet; close(): void }) {
  const form = useForm<Naming>(
    { sheet_number, sheet_title, discipline },
    {
      fields: FIELDS,
      checks: [[draft => trimmed(draft.sheet_number) || trimmed(draft.sheet_title), 'Sheet number or title is required']],
      async save(draft) {
        const outcome = await act(
          () => api.drawings.updateSheetNumber(id, trimmed(draft.sheet_number), trimmed(draft.sheet_title), trimmed(draft.discipline)),
          { done: 'Sheet renamed', failed: 'Could not rename sheet' },
        );
        return outcome.ok ? { ok: true, value: { id: 0 } } : outcome;
      },
      closed: close,
    },
  );
  return (
    <FormDialog form={form} title="Rename Sheet" size="sm">
      <div className="stack">
        <p className="quiet">Update the sheet number, title, or discipline. At least one of sheet number or title is required.</p>
        <Fields form={form} of={FIELDS} />
      </div>
    </FormDialog>
  );
}
