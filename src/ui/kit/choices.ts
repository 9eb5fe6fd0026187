/** What a colour says about a value. The theme has a soft ground and a dark text for each. */
export type Tone = 'gray' | 'blue' | 'indigo' | 'purple' | 'cyan' | 'green' | 'yellow' | 'orange' | 'red';

export interface Option {
  value: string | number;
  label: string;
  tone?: Tone;
  group?: string;
}

export const option = (value: string | number, label: string = String(value)): Option => ({ value, label });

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
    : Object.entries(values as Record<string, Described>).map(([value, said]) => {
        if (Array.isArray(said)) return { value, label: said[0], tone: said[1] };
        return TONES.has(said) ? { value, label: value, tone: said as Tone } : { value, label: said };
      });
  const found = (value: unknown) => options.find(one => String(one.value) === String(value ?? ''));
  return {
    options,
    label: value => found(value)?.label ?? String(value ?? ''),
    tone: value => found(value)?.tone ?? 'gray',
  };
}

/** The first step that the value reaches: `band(margin, [[20, 'green'], [10, 'yellow']], 'red')`. */
export function band<Result>(value: number | null | undefined, steps: [least: number, result: Result][], below: Result): Result {
  const reached = steps.find(([least]) => value !== null && value !== undefined && value >= least);
  return reached ? reached[1] : below;
}
