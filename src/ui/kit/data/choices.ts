import { sameText } from '../../../rules/values/text.ts';

/** A semantic colour. The theme has a light background and a dark text colour for each. */
export type Tone = 'gray' | 'blue' | 'indigo' | 'purple' | 'cyan' | 'green' | 'yellow' | 'orange' | 'red';

export interface Option {
  value: string | number;
  label: string;
  tone?: Tone;
  group?: string;
  /** A dot before it in a combobox. */
  colour?: string;
}

/** An entry in an option list. A string is its own label; empty entries are skipped. */
export type Offered = string | Option | null | undefined;

export const option = (value: string | number | null | undefined, label: string = String(value ?? '')): Option => ({
  value: value ?? '',
  label,
});

/** Normalises the entries to options and removes duplicates. */
export function asOptions(offered: readonly Offered[]): Option[] {
  const options = new Map<string | number, Option>();
  for (const item of offered) {
    const entry = typeof item === 'string' ? option(item) : item;
    if (entry?.label && !options.has(entry.value)) options.set(entry.value, entry);
  }
  return [...options.values()];
}

/** The option for a stored value, ignoring case and surrounding whitespace. */
export const optionFor = (options: readonly Option[], value: unknown): Option | undefined =>
  options.find(item => String(item.value) === String(value ?? '')) ?? options.find(item => sameText(item.value, value));

type Described = Tone | string | [label: string, tone?: Tone];

export interface Choices {
  options: Option[];
  /** The label of a stored value; a value outside the list is shown as it is, in grey. */
  label(value: unknown): string;
  tone(value: unknown): Tone;
}

const TONES = new Set<string>(['gray', 'blue', 'indigo', 'purple', 'cyan', 'green', 'yellow', 'orange', 'red']);

/** One list of values that feeds select, filter, badge and status: `choices({ Open: 'blue', on_site: ['On site', 'green'] })`, or plain texts in order, all of one colour if they have any. */
export function choices(values: readonly string[] | Record<string, Described>, all?: Tone): Choices {
  const options: Option[] = Array.isArray(values)
    ? values.map(value => ({ value, label: value, tone: all }))
    : Object.entries(values as Record<string, Described>).map(([value, description]) => {
        if (Array.isArray(description)) return { value, label: description[0], tone: description[1] };
        return TONES.has(description) ? { value, label: value, tone: description as Tone } : { value, label: description };
      });
  return {
    options,
    label: value => optionFor(options, value)?.label ?? String(value ?? ''),
    tone: value => optionFor(options, value)?.tone ?? 'gray',
  };
}

/** The colour of statuses that come without a list of choices: `toneWords({ green: 'paid, released' })`. */
export function toneWords(words: Partial<Record<Tone, string>>): (status: string) => Tone {
  const tones = new Map(Object.entries(words).flatMap(([tone, list]) => list.split(', ').map(word => [word, tone as Tone])));
  return status => tones.get(status.toLowerCase()) ?? 'gray';
}

/** A fixed list, or one computed from the screen's context. */
export type Options<F> = Choices | ((context: F) => readonly Offered[]);

export const optionsIn = <F>(options: Options<F> | undefined, context: F): readonly Option[] =>
  typeof options === 'function' ? asOptions(options(context)) : (options?.options ?? []);

/** The result of the first threshold that the value reaches: `band(margin, [[20, 'green'], [10, 'yellow']], 'red')`. */
export function band<Result>(value: number | null | undefined, steps: [least: number, result: Result][], below: Result): Result {
  const reached = steps.find(([least]) => value !== null && value !== undefined && value >= least);
  return reached ? reached[1] : below;
}
