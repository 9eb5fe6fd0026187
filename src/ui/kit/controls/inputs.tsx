import { Search } from 'lucide-react';
import { type ComponentProps, type FocusEvent, type KeyboardEvent, useEffect, useLayoutEffect, useRef, useState } from 'react';
import { readNumber } from '../data/read-number.ts';
import { toast } from '../dialogs/toast.tsx';

interface Faulty {
  /** Marks the field as wrong; `FormField` shows the text. */
  error?: unknown;
}

const options = (kind: string, error: unknown, className = '') => `${kind} ${error ? 'wrong' : ''} ${className}`;

/** Selects the text once the press that gave the focus is over. */
const selectAll = (event: FocusEvent<HTMLInputElement>) => {
  const field = event.currentTarget;
  requestAnimationFrame(() => document.activeElement === field && field.select());
};

/** In Canada date fields read year, month, day, as all lists do, whatever the language of the computer. */
const DATED: ReadonlySet<unknown> = new Set(['date', 'datetime-local', 'month', 'week']);

export const Input = ({ error, className, ...rest }: ComponentProps<'input'> & Faulty) => (
  <input
    lang={DATED.has(rest.type) ? 'en-CA' : undefined}
    aria-invalid={error ? true : undefined}
    {...rest}
    className={options('input', error, className)}
  />
);

export const Select = ({ error, className, ...rest }: ComponentProps<'select'> & Faulty) => (
  <select aria-invalid={error ? true : undefined} {...rest} className={options('input select', error, className)} />
);

export interface TextareaProps extends ComponentProps<'textarea'>, Faulty {
  /** Grows with its text, up to `maxRows`. */
  autoGrow?: boolean;
  maxRows?: number;
}

const rowsHeight = (rows: number) => rows * 20 + 12;

export function Textarea({ error, className, rows = 3, autoGrow = true, maxRows = 24, ...rest }: TextareaProps) {
  const area = useRef<HTMLTextAreaElement>(null);
  const grow = () => {
    const element = area.current;
    if (!element || !autoGrow) return;
    element.style.height = 'auto';
    const needed = element.scrollHeight + 2;
    element.style.height = `${Math.min(Math.max(needed, rowsHeight(rows)), rowsHeight(maxRows))}px`;
    element.style.overflowY = needed > rowsHeight(maxRows) ? 'auto' : 'hidden';
  };
  useLayoutEffect(grow);
  useEffect(() => {
    window.addEventListener('resize', grow);
    return () => window.removeEventListener('resize', grow);
  });
  return (
    <textarea
      ref={area}
      rows={rows}
      aria-invalid={error ? true : undefined}
      {...rest}
      onInput={event => {
        grow();
        rest.onInput?.(event);
      }}
      className={options(`input area ${autoGrow ? 'grows' : ''}`, error, className)}
    />
  );
}

export interface NumberInputProps {
  value: number | string | null | undefined;
  onChange: (value: number | null) => void;
  /** What an empty field stands for. */
  empty?: number | null;
  whole?: boolean;
  min?: number;
  max?: number;
  step?: number;
  prefix?: string;
  suffix?: string;
  /** Tells every readable number while typing, not only the last one. */
  live?: boolean;
  /** Decimals shown while the field is not being edited; amounts in dollars show two. */
  decimals?: number;
  placeholder?: string;
  ariaLabel?: string;
  disabled?: boolean;
  readOnly?: boolean;
  error?: unknown;
  id?: string;
  'aria-describedby'?: string;
  'aria-required'?: boolean;
}

/** The only field for numbers. It keeps the text while typing, commits on leaving or Enter and reverts on Escape; wheel and arrow keys never change it. */
export function NumberInput(props: NumberInputProps) {
  const {
    value,
    onChange,
    empty = null,
    whole,
    prefix,
    suffix,
    live,
    placeholder,
    ariaLabel,
    error,
    decimals = prefix === '$' ? 2 : undefined,
  } = props;
  const [typed, setTyped] = useState<string>();
  const start = useRef<number | null>(null);
  const stored = value === null || value === undefined || value === '' ? null : Number(value);
  const told = useRef(stored);
  told.current = stored;

  const tell = (next: number | null) => {
    if (next === told.current) return;
    told.current = next;
    onChange(next);
  };
  const commit = () => {
    if (typed === undefined) return true;
    const read = readNumber(typed, whole);
    if (read === undefined) {
      // A slip of the finger must not empty an amount.
      toast.error(`"${typed.trim()}" is not a number`, { description: 'The field keeps what it held before.' });
      setTyped(undefined);
      tell(start.current);
      return false;
    }
    tell(read ?? empty);
    return true;
  };
  const shownText = () => {
    if (stored === null || Number.isNaN(stored)) return '';
    const fixed =
      decimals === undefined
        ? String(stored)
        : stored.toLocaleString('en-CA', { minimumFractionDigits: decimals, maximumFractionDigits: 6 });
    return fixed;
  };

  const onKeyDown = (event: KeyboardEvent<HTMLInputElement>) => {
    if (event.key === 'Enter' && !commit()) event.preventDefault();
    if (event.key !== 'Escape' || typed === undefined) return;
    event.preventDefault();
    tell(start.current);
    setTyped(undefined);
  };

  return (
    <span className={`number-input ${prefix ? 'has-prefix' : ''} ${suffix ? 'has-suffix' : ''}`}>
      {prefix && <span aria-hidden="true">{prefix}</span>}
      <input
        id={props.id}
        type="text"
        inputMode={whole ? 'numeric' : 'decimal'}
        autoComplete="off"
        className={options('input number', error)}
        aria-invalid={error ? true : undefined}
        aria-label={ariaLabel}
        aria-describedby={props['aria-describedby']}
        aria-required={props['aria-required']}
        placeholder={placeholder}
        disabled={props.disabled}
        readOnly={props.readOnly}
        value={typed ?? shownText()}
        onFocus={event => {
          start.current = stored;
          selectAll(event);
        }}
        onChange={event => {
          const text = event.target.value;
          setTyped(text);
          const read = readNumber(text, whole);
          if (live && read !== undefined) tell(read ?? empty);
        }}
        onBlur={() => {
          commit();
          setTyped(undefined);
        }}
        onKeyDown={onKeyDown}
      />
      {suffix && <span aria-hidden="true">{suffix}</span>}
    </span>
  );
}

/** What narrows the list below it while it is typed. */
export const SearchField = ({
  placeholder,
  value,
  onChange,
}: {
  placeholder: string;
  value: string;
  onChange: (typed: string) => void;
}) => (
  <span className="search">
    <Search aria-hidden="true" />
    <Input
      type="search"
      aria-label={placeholder}
      placeholder={placeholder}
      value={value}
      onChange={event => onChange(event.target.value)}
    />
  </span>
);
