import { useId } from 'react';

interface SwitchProps {
  names: readonly string[];
  hints?: Record<string, string>;
  value: string;
  onChange: (name: string) => void;
  label?: string;
}

/** A segmented control for a few views: one tab stop, changed with the arrow keys. */
export function Switch({ names, hints, value, onChange, label }: SwitchProps) {
  const group = useId();
  return (
    <div className="switch" role="radiogroup" aria-label={label}>
      {names.map(name => (
        <label key={name} title={hints?.[name]}>
          <input type="radio" name={group} checked={name === value} onChange={() => onChange(name)} />
          {name}
        </label>
      ))}
    </div>
  );
}
