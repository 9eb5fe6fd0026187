import { Plus, X } from 'lucide-react';
import { ActionButton, Input, Select } from '../../../kit/index.ts';
import { type Filter, filterOperatorsByType, newFilter, type ReportField } from './rules.ts';

interface FilterRowProps {
  filter: Filter;
  fields: ReportField[];
  onChange: (filter: Filter) => void;
  onRemove: () => void;
}

function FilterRow({ filter, fields, onChange, onRemove }: FilterRowProps) {
  const type = fields.find(field => field.key === filter.field)?.type ?? 'text';
  const bound = (key: 'value' | 'value2', label: string) => (
    <Input
      aria-label={label}
      type={type === 'date' || type === 'datetime' ? 'date' : 'text'}
      value={filter[key] ?? ''}
      onChange={event => onChange({ ...filter, [key]: event.target.value })}
    />
  );
  return (
    <div className="builder-line">
      <Select aria-label="Filter field" value={filter.field} onChange={event => onChange(newFilter(fields[event.target.selectedIndex]!))}>
        {fields.map(({ key, label }) => (
          <option key={key} value={key}>
            {label}
          </option>
        ))}
      </Select>
      <Select aria-label="Filter operator" value={filter.op} onChange={event => onChange({ ...filter, op: event.target.value })}>
        {Object.entries(filterOperatorsByType[type]).map(([op, label]) => (
          <option key={op} value={op}>
            {label}
          </option>
        ))}
      </Select>
      {bound('value', 'Filter value')}
      {filter.op === 'between' && bound('value2', 'Upper filter value')}
      <ActionButton iconOnly label="Remove filter" icon={<X />} run={onRemove} />
    </div>
  );
}

export function Filters({
  filters,
  fields,
  onChange,
}: {
  filters: Filter[];
  fields: ReportField[];
  onChange: (filters: Filter[]) => void;
}) {
  return (
    <>
      <div className="builder-line">
        <h3>
          Filters ({filters.length}) {filters.length === 0 && <small className="quiet">No filters — showing all rows</small>}
        </h3>
        <ActionButton label="Add filter" icon={<Plus />} run={() => onChange([...filters, newFilter(fields[0]!)])} />
      </div>
      {filters.map((filter, index) => (
        <FilterRow
          key={index}
          filter={filter}
          fields={fields}
          onChange={changed => onChange(filters.with(index, changed))}
          onRemove={() => onChange(filters.toSpliced(index, 1))}
        />
      ))}
    </>
  );
}
