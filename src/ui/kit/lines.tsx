import { Plus, X } from 'lucide-react';
import type { Cell, Field } from './fields.tsx';
import { Input, NumberInput } from './inputs.tsx';

type Line = Record<string, Cell>;

function linesOf(value: unknown): Line[] {
  if (Array.isArray(value)) return value as Line[];
  try {
    const parsed: unknown = JSON.parse(String(value ?? ''));
    return Array.isArray(parsed) ? (parsed as Line[]) : [];
  } catch {
    return [];
  }
}

interface LinesProps<F> {
  fields: Field<Line, F>[];
  value: unknown;
  facts: F;
  onChange: (json: string) => void;
}

/** A small table of rows in one column of a record; rows can be added and removed. */
export function LinesInput<F>({ fields, value, onChange }: LinesProps<F>) {
  const all = linesOf(value);
  const put = (next: Line[]) => onChange(JSON.stringify(next));
  const change = (at: number, key: string, typed: Cell) => put(all.map((line, index) => (index === at ? { ...line, [key]: typed } : line)));
  return (
    <div className="lines">
      {all.length > 0 && (
        <table>
          <thead>
            <tr>
              {fields.map(field => (
                <th key={field.label} scope="col">
                  {field.label}
                </th>
              ))}
              <td />
            </tr>
          </thead>
          <tbody>
            {all.map((line, at) => (
              <tr key={at}>
                {fields.map(field => (
                  <td key={field.label}>
                    {field.kind === 'number' || field.kind === 'money' ? (
                      <NumberInput
                        live
                        ariaLabel={`${field.label} ${at + 1}`}
                        prefix={field.kind === 'money' ? '$' : undefined}
                        value={line[field.key!]}
                        onChange={typed => change(at, field.key!, typed)}
                      />
                    ) : (
                      <Input
                        aria-label={`${field.label} ${at + 1}`}
                        type={field.kind === 'date' ? 'date' : 'text'}
                        placeholder={field.placeholder}
                        value={line[field.key!] ?? ''}
                        onChange={event => change(at, field.key!, event.target.value)}
                      />
                    )}
                  </td>
                ))}
                <td>
                  <button
                    type="button"
                    className="icon-button"
                    aria-label={`Remove row ${at + 1}`}
                    onClick={() => put(all.filter((_, index) => index !== at))}
                  >
                    <X />
                  </button>
                </td>
              </tr>
            ))}
          </tbody>
        </table>
      )}
      <button type="button" className="button quiet" onClick={() => put([...all, {}])}>
        <Plus />
        Add row
      </button>
    </div>
  );
}
