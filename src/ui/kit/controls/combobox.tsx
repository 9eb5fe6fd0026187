import { ChevronDown } from 'lucide-react';
import { type KeyboardEvent, useId, useMemo, useRef, useState } from 'react';
import { sameText } from '../../../rules/values/text.ts';
import { asOptions, type Offered, type Option } from '../data/choices.ts';
import { matchOptions } from '../data/match.ts';
import { Popover } from '../dialogs/overlay.tsx';

export interface ComboboxProps {
  value: string | number | null | undefined;
  onChange: (text: string) => void;
  options: readonly Offered[];
  /** A choice was made: an item, or the exact name of one left in the field. */
  onPick?: (picked: Option) => void;
  /** Any text is allowed. */
  free?: boolean;
  placeholder?: string;
  /** Stands before a text that is not in the list. */
  customLabel?: string;
  /** The choices answer the typed text already: all are offered in their order, and a text outside them is nothing special. */
  matched?: boolean;
  required?: boolean;
  disabled?: boolean;
  error?: unknown;
  id?: string;
  'aria-label'?: string;
  'aria-describedby'?: string;
}

/** More than anybody reads; typing narrows them. */
const MOST = 200;

/** A text field with a list: best match first, arrows, Enter picks and does not reach the form. */
export function Combobox(props: ComboboxProps) {
  const { value, onChange, onPick, free = true, placeholder = 'Type or pick…', customLabel = 'Using custom trade', error } = props;
  const field = useRef<HTMLInputElement>(null);
  const list = useId();
  const [open, setOpen] = useState(false);
  const [typed, setTyped] = useState<string>();
  const [marked, setMarked] = useState(-1);
  const options = useMemo(() => asOptions(props.options), [props.options]);
  const stored = String(value ?? '');
  const chosen = options.find(one => String(one.value) === stored);
  const text = typed !== undefined && !free ? typed : (chosen?.label ?? stored);
  const found = useMemo(
    () => (open ? matchOptions(options, props.matched ? '' : (typed ?? '')).slice(0, MOST) : []),
    [open, options, typed, props.matched],
  );
  const custom = free && !props.matched && text.trim() !== '' && !options.some(one => sameText(one.label, text));

  const close = () => {
    setOpen(false);
    setMarked(-1);
  };
  const pick = (picked: Option) => {
    onChange(String(picked.value));
    onPick?.(picked);
    setTyped(undefined);
    close();
  };
  const leave = () => {
    const named = typed !== undefined && options.find(one => sameText(one.label, typed));
    if (named) pick(named);
    else if (!free && typed?.trim() === '') onChange('');
    setTyped(undefined);
    close();
  };
  const move = (step: number) => {
    setOpen(true);
    setMarked(Math.max(0, Math.min(found.length - 1, marked + step)));
  };
  const onKeyDown = (event: KeyboardEvent) => {
    if (event.key === 'ArrowDown' || event.key === 'ArrowUp') move(event.key === 'ArrowDown' ? 1 : -1);
    else if (event.key === 'Enter' && open) {
      const picked = found[marked] ?? (free || typed === undefined ? undefined : found[0]);
      if (picked) pick(picked);
      else close();
      // The list was only open because the field has the focus: this Enter is meant for the form.
      if (!picked && typed === undefined) return;
    } else return;
    event.preventDefault();
  };

  return (
    <span className="combobox">
      <input
        ref={field}
        id={props.id}
        className={`input ${error ? 'wrong' : ''}`}
        role="combobox"
        aria-expanded={open}
        aria-controls={list}
        aria-autocomplete="list"
        aria-activedescendant={open && marked >= 0 ? `${list}-${marked}` : undefined}
        aria-label={props['aria-label']}
        aria-describedby={props['aria-describedby']}
        aria-invalid={error ? true : undefined}
        aria-required={props.required}
        autoComplete="off"
        disabled={props.disabled}
        placeholder={placeholder}
        value={text}
        onFocus={() => setOpen(true)}
        onClick={() => setOpen(true)}
        onBlur={leave}
        onKeyDown={onKeyDown}
        onChange={event => {
          setTyped(event.target.value);
          setOpen(true);
          setMarked(-1);
          if (free) onChange(event.target.value);
        }}
      />
      {!props.matched && <ChevronDown aria-hidden="true" />}
      {open && (found.length > 0 || custom) && (
        <Popover anchor={field.current} onClose={close} wide modeless>
          {custom && (
            <p className="quiet">
              {customLabel} “{text.trim()}”
            </p>
          )}
          <div role="listbox" id={list} tabIndex={-1}>
            {found.map((one, at) => (
              // biome-ignore lint/a11y/useKeyWithClickEvents: the field above holds the focus and the keys.
              <div
                key={one.value}
                id={`${list}-${at}`}
                role="option"
                tabIndex={-1}
                aria-selected={one === chosen}
                className={at === marked ? 'marked' : undefined}
                ref={at === marked ? element => void element?.scrollIntoView({ block: 'nearest' }) : undefined}
                onMouseDown={event => event.preventDefault()}
                onMouseMove={() => at !== marked && setMarked(at)}
                onClick={() => pick(one)}
              >
                {one.label}
              </div>
            ))}
          </div>
        </Popover>
      )}
    </span>
  );
}
