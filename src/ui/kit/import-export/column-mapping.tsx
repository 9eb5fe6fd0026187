/** Which column of an imported list gives which field: a first guess from the headers, and the pickers that correct it. */
import { normalized } from '../../../rules/values/values.ts';
import { FormField } from '../controls/form-field.tsx';
import { Select } from '../controls/inputs.tsx';

/** For each field its column, counted from 0; -1 for none. */
export type ColumnMapping<Field extends string> = Record<Field, number>;

/** A field takes the leftmost header that its first fitting pattern matches. Headers are matched trimmed and in lower case. */
export function findColumns<Field extends string>(
  headers: readonly unknown[],
  fields: Record<Field, { patterns: readonly RegExp[] }>,
): ColumnMapping<Field> {
  const texts = headers.map(normalized);
  const columnOf = (field: Field) =>
    fields[field].patterns.map(pattern => texts.findIndex(text => pattern.test(text))).find(index => index >= 0) ?? -1;
  return Object.fromEntries((Object.keys(fields) as Field[]).map(field => [field, columnOf(field)])) as ColumnMapping<Field>;
}

interface ColumnMapperProps<Field extends string> {
  fields: Record<Field, { label: string; hint?: string; required?: boolean }>;
  /** What the columns are called. */
  columns: readonly string[];
  value: ColumnMapping<Field>;
  onChange: (mapping: ColumnMapping<Field>) => void;
}

export function ColumnMapper<Field extends string>({ fields, columns, value, onChange }: ColumnMapperProps<Field>) {
  return (
    <div className="column-mapper">
      {(Object.keys(fields) as Field[]).map(field => (
        <FormField key={field} {...fields[field]}>
          <Select
            value={value[field] < columns.length ? value[field] : -1}
            onChange={event => onChange({ ...value, [field]: Number(event.target.value) })}
          >
            <option value={-1}>—</option>
            {columns.map((name, index) => (
              <option key={index} value={index}>
                {name.trim() || `(col ${index + 1})`}
              </option>
            ))}
          </Select>
        </FormField>
      ))}
    </div>
  );
}
