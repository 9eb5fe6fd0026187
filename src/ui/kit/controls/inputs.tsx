import { Search } from 'lucide-react';
import {
  type ChangeEvent,
  type ComponentProps,
  type FocusEvent,
  type KeyboardEvent,
  type SyntheticEvent,
  useEffect,
  useLayoutEffect,
  useRef,
  useState,
} from 'react';
import { numberFormat } from '../../../rules/values/money.ts';
import { readNumber } from '../../../rules/values/read-number.ts';
import { isNothing } from '../../../rules/values/values.ts';
import { keyName } from '../dialogs/keys.ts';
import { toast } from '../dialogs/toast.tsx';

interface Faulty {
  /** Marks the field as wrong; `FormField` shows the text. */
  error?: unknown;
}

const classes = (kind: string, error: unknown, className = '') => `${kind} ${error ? 'wrong' : ''} ${className}`;

type InputProps = ComponentProps<'input'> & Faulty;

/** Without a latest value the browser waits for a six-digit year, and the month's digits end up in the year. */
const LATEST: Record<string, string> = {
  date: '9999-12-31',
  'datetime-local': '9999-12-31T23:59',
  month: '9999-12',
  week: '9999-W52',
  time: '',
};

export const Input = ({ error, className, ...rest }: InputProps) =>
  rest.type && rest.type in LATEST ? (
    <DateInput {...{ error, className }} {...rest} />
  ) : (
    <input aria-invalid={error ? true : undefined} {...rest} className={classes('input', error, className)} />
  );

/** Half typed, a day that the calendar lacks, or a year of fewer than four digits. */
const isIncomplete = (field: HTMLInputElement) => field.validity.badInput || (field.type !== 'time' && field.value.startsWith('0'));

const INCOMPLETE = 'The date or time is incomplete, or does not exist';

/** Whether a date field in sight is half typed or impossible; if so it gets the focus and the user is told. Ask before saving. */
export function refuseIncompleteDate(): boolean {
  const top = [...document.querySelectorAll('.overlay:not([hidden])')].at(-1) ?? document;
  const field = [...top.querySelectorAll<HTMLInputElement>('input[data-date]')].find(
    input => isIncomplete(input) && input.checkVisibility(),
  );
  if (!field) return false;
  // Leaving the field marks it and tells why.
  field.focus();
  field.blur();
  field.focus();
  return true;
}

/** A number field commits on leaving it, which a shortcut such as Ctrl+S or Ctrl+P does not cause. */
export function commitFocusedField(): void {
  const field = document.activeElement;
  if (!(field instanceof HTMLInputElement) || field.type !== 'text') return;
  field.blur();
  field.focus({ preventScroll: true });
}

/**
 * The browser reports a half-typed date as empty, which would wipe the stored one. This field reports only complete dates and a
 * field that was really emptied. It reads year, month, day, as all lists do, whatever the language of the computer.
 */
function DateInput({ error, className, value, onChange, onFocus, onBlur, onKeyUp, ...rest }: InputProps) {
  const [typing, setTyping] = useState<{ text: string; over: typeof value }>();
  const [marked, setMarked] = useState(false);
  const pending = typing?.over === value ? typing : undefined;
  const follow = (event: SyntheticEvent<HTMLInputElement>) => {
    const field = event.currentTarget;
    if (isIncomplete(field)) return setTyping({ text: field.value, over: value });
    setTyping(undefined);
    setMarked(false);
    // Clearing the last part of a half-typed date fires no change event.
    if (event.type === 'change' || (pending && field.value !== (value ?? ''))) onChange?.(event as ChangeEvent<HTMLInputElement>);
  };
  const valueAtFocus = useRef(value);
  /** Typing 2027-04-31 reports 2027-04-03 on the way. A screen that saves by itself must not be left with that date. */
  const undoPartialChange = (field: HTMLInputElement) => {
    if (value === valueAtFocus.current) return;
    setTyping({ text: field.value, over: valueAtFocus.current });
    onChange?.({ target: { value: valueAtFocus.current } } as ChangeEvent<HTMLInputElement>);
  };
  const wrong = error || (marked && pending);
  return (
    <input
      lang="en-CA"
      max={LATEST[rest.type!] || undefined}
      data-date
      aria-invalid={wrong ? true : undefined}
      {...rest}
      className={classes('input', wrong, className)}
      value={value === undefined ? undefined : (pending?.text ?? value)}
      onChange={follow}
      onKeyUp={event => {
        follow(event);
        onKeyUp?.(event);
      }}
      onFocus={event => {
        valueAtFocus.current = value;
        onFocus?.(event);
      }}
      onBlur={event => {
        follow(event);
        if (isIncomplete(event.currentTarget)) {
          undoPartialChange(event.currentTarget);
          setMarked(true);
          toast.error(INCOMPLETE);
        }
        onBlur?.(event);
      }}
    />
  );
}

export interface TextInputProps extends Omit<InputProps, 'value' | 'onChange'> {
  value: string | null | undefined;
  onChange: (text: string) => void;
}

/** A text field for editable grids: it commits on Enter or leaving and reverts on Escape, as `NumberInput` does. */
export function TextInput({ value, onChange, ...rest }: TextInputProps) {
  const [typed, setTyped] = useState<string>();
  const committed = useRef<string>(undefined);
  const commit = () => {
    if (typed !== undefined && typed !== (committed.current ?? value ?? '')) onChange(typed);
    committed.current = typed;
  };
  const reset = () => {
    committed.current = undefined;
    setTyped(undefined);
  };
  return (
    <Input
      autoComplete="off"
      {...rest}
      value={typed ?? value ?? ''}
      onChange={event => setTyped(event.target.value)}
      onBlur={() => {
        commit();
        reset();
      }}
      onFocus={() => {
        // Ctrl+S blurs the field and focuses it again before the next render: typing goes on in the committed text.
        committed.current = typed;
        setTyped(typed);
      }}
      onKeyDown={event => {
        if (event.key === 'Enter') commit();
        if (event.key !== 'Escape' || typed === undefined) return;
        event.preventDefault();
        reset();
      }}
    />
  );
}

export const Select = ({ error, className, ...rest }: ComponentProps<'select'> & Faulty) => (
  <select aria-invalid={error ? true : undefined} {...rest} className={classes('input select', error, className)} />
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
      className={classes(`input area ${autoGrow ? 'grows' : ''}`, error, className)}
    />
  );
}

export interface NumberInputProps {
  value: number | string | null | undefined;
  onChange: (value: number | null) => void;
  /** The value of an empty field. */
  empty?: number | null;
  whole?: boolean;
  prefix?: string;
  suffix?: string;
  /** Calls `onChange` with every valid number while typing, not only on commit. */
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

/** A press on Save makes the field lose the focus first. If the field refuses its text then, the save must not go on without it. */
function cancelClickInProgress({ currentTarget: field, relatedTarget: pressed }: FocusEvent<HTMLInputElement>): void {
  if (!pressed?.matches('button:active')) return;
  const listening = new AbortController();
  const options = { capture: true, signal: listening.signal };
  const cancel = (event: Event) => {
    event.preventDefault();
    event.stopPropagation();
    listening.abort();
    field.focus();
  };
  window.addEventListener('click', cancel, options);
  // The press may end beside the button, without a click.
  for (const type of ['pointerdown', 'keydown']) window.addEventListener(type, () => listening.abort(), options);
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
  const [isFocused, setFocused] = useState(false);
  const field = useRef<HTMLInputElement>(null);
  /** What Escape brings back; undefined until this field has changed the value, so that a change by another computer stays. */
  const start = useRef<number | null>(undefined);
  const committed = useRef<string>(undefined);
  const wasWindowLeft = useRef(false);
  /** What redo brings back. */
  const undone = useRef<string>(undefined);
  const stored = isNothing(value) ? null : Number(value);
  const lastEmitted = useRef(stored);
  lastEmitted.current = stored;

  const emit = (next: number | null) => {
    if (next === lastEmitted.current) return;
    if (start.current === undefined) start.current = lastEmitted.current;
    lastEmitted.current = next;
    onChange(next);
  };
  const revert = () => {
    if (start.current !== undefined) emit(start.current);
    setTyped(undefined);
  };
  const commit = () => {
    // Enter commits and then moves the focus on: the blur must not commit again while the first save is on its way.
    if (typed === undefined || typed === committed.current) return true;
    const read = readNumber(typed, whole);
    if (read === undefined) {
      // A typo must not clear an amount.
      toast.error(`"${typed.trim()}" is not a number`, { description: 'The field keeps what it held before.' });
      revert();
      return false;
    }
    emit(read ?? empty);
    committed.current = typed;
    return true;
  };
  const shownText = () => {
    if (stored === null || Number.isNaN(stored)) return '';
    return decimals === undefined ? String(stored) : numberFormat('en-CA', decimals, 6).format(stored);
  };

  const isTyping = typed !== undefined;
  const type = (text: string) => {
    if (!isTyping) start.current = undefined;
    setTyped(text);
    committed.current = undefined;
    undone.current = undefined;
    const read = readNumber(text, whole);
    if (live && read !== undefined) emit(read ?? empty);
  };
  const undo = () => {
    if (!isTyping) return;
    revert();
    undone.current = typed;
  };
  const redo = () => undone.current !== undefined && type(undone.current);

  const shown = shownText();
  // Without its commas while it can be edited: 250,000.00 less four characters would be read as the French 250,00.
  const text = typed ?? (isFocused ? shown.replaceAll(',', '') : shown);
  // After Ctrl+S, Escape or a refused Enter the value is rendered again, with the caret at its end. It is selected so that the next
  // digits replace it, and at once, since they can come before the next frame.
  // biome-ignore lint/correctness/useExhaustiveDependencies: a new text is the reason to run.
  useLayoutEffect(() => {
    if (!isTyping && document.activeElement === field.current) field.current!.select();
  }, [isTyping, text]);

  // The browser's undo history also holds edits of values that have been rendered again since: its redo would make 5.0055 of 5.00.
  useEffect(() => {
    const refuse = (event: InputEvent) => event.inputType.startsWith('history') && event.preventDefault();
    const input = field.current!;
    input.addEventListener('beforeinput', refuse);
    return () => input.removeEventListener('beforeinput', refuse);
  }, []);

  const onKeyDown = (event: KeyboardEvent<HTMLInputElement>) => {
    const step = { 'Ctrl+Z': undo, 'Ctrl+Y': redo, 'Ctrl+Shift+Z': redo }[keyName(event)];
    if (step) {
      event.preventDefault();
      return void step();
    }
    if (event.key === 'Enter' && !commit()) event.preventDefault();
    if (event.key !== 'Escape' || typed === undefined) return;
    event.preventDefault();
    revert();
  };

  return (
    <span className={`number-input ${prefix ? 'has-prefix' : ''} ${suffix ? 'has-suffix' : ''}`}>
      {prefix && <span aria-hidden="true">{prefix}</span>}
      <input
        ref={field}
        id={props.id}
        type="text"
        inputMode={whole ? 'numeric' : 'decimal'}
        autoComplete="off"
        className={classes('input number', error)}
        aria-invalid={error ? true : undefined}
        aria-label={ariaLabel}
        aria-describedby={props['aria-describedby']}
        aria-required={props['aria-required']}
        placeholder={placeholder}
        disabled={props.disabled}
        readOnly={props.readOnly}
        value={text}
        data-printed={isFocused ? shown : undefined}
        onMouseDown={event => {
          const input = event.currentTarget;
          // The first click selects the value. So does a click that returns to this window, unless typing had begun.
          if (document.activeElement === input && (isTyping || !wasWindowLeft.current)) return;
          wasWindowLeft.current = false;
          // The browser would set the caret after the text was selected.
          event.preventDefault();
          input.focus({ preventScroll: true });
          input.select();
        }}
        onFocus={event => {
          setFocused(true);
          // The window has come back, or Ctrl+S has left the field and returned.
          if (!isTyping) event.currentTarget.select();
        }}
        onChange={event => type(event.target.value)}
        onBlur={event => {
          if (!commit()) cancelClickInProgress(event);
          // Only the window was left, perhaps to read the rest of the number in another one: typing goes on afterwards.
          wasWindowLeft.current = document.activeElement === event.currentTarget;
          if (wasWindowLeft.current) return;
          undone.current = undefined;
          setTyped(undefined);
          setFocused(false);
        }}
        onKeyDown={onKeyDown}
      />
      {suffix && <span aria-hidden="true">{suffix}</span>}
    </span>
  );
}

/** A search field that filters a list while typing. */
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
