import { searchable } from '../../../rules/values/values.ts';
import type { Option } from './choices.ts';

const labelOf = (choice: string | Option) => (typeof choice === 'string' ? choice : choice.label);

/** The options that match the query, ranked: prefix match, word prefix match, substring match. */
export function matchOptions<Choice extends string | Option>(options: readonly Choice[], query: string): Choice[] {
  const wanted = searchable(query.trim());
  if (!wanted) return [...options];
  const ranks: Choice[][] = [[], [], []];
  for (const choice of options) {
    const text = searchable(labelOf(choice));
    const index = text.indexOf(wanted);
    if (index < 0) continue;
    const beginsWord = () => text.split(/[\s/().-]+/).some(part => part.startsWith(wanted));
    ranks[index === 0 ? 0 : beginsWord() ? 1 : 2]!.push(choice);
  }
  return ranks.flat();
}

/** The base list in its order, then the extra entries that it lacks (ignoring case), sorted by name. */
export function mergeCustomOptions(base: readonly string[], extra: readonly (string | null | undefined)[]): string[] {
  const known = new Set(base.map(text => text.trim().toLowerCase()));
  const added: string[] = [];
  for (const entry of extra) {
    const text = (entry ?? '').trim();
    if (!text || known.has(text.toLowerCase())) continue;
    known.add(text.toLowerCase());
    added.push(text);
  }
  return [...base, ...added.sort((a, b) => a.localeCompare(b))];
}
