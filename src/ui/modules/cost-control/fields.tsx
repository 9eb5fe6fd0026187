import { useMemo } from 'react';
import type { BudgetLine } from '../../../contract/cost.ts';
import { SCOPE_GROUPS } from '../../../data/scopes.ts';
import { Combobox, type Option, type OwnProps } from '../../kit/index.ts';
import { DIVISIONS } from './choices.ts';
import { budgetScopes } from './scope-table.tsx';

const OWN_SCOPE_COLOUR = '#6366f1';
const NO_DIVISION = '— No Division —';

const CATALOGUE: Option[] = SCOPE_GROUPS.flatMap(({ label, colour, scopes }) =>
  scopes.map(scope => ({ value: scope, label: scope, group: label, colour })),
);

const projectScope = (scope: string): Option => ({
  value: scope,
  label: scope,
  group: '★ Project Scopes',
  colour: CATALOGUE.find(known => known.value === scope)?.colour ?? OWN_SCOPE_COLOUR,
});

type Picker = Pick<OwnProps<unknown, string | null | undefined>, 'id' | 'value' | 'onChange'>;

/** The scopes of the project's budget, then the catalogue's; any other may be typed. */
export function BudgetScopeCombobox({ budget, id, value, onChange }: Picker & { budget?: readonly BudgetLine[] }) {
  const options = useMemo(() => [...budgetScopes(budget ?? []).map(projectScope), ...CATALOGUE], [budget]);
  return (
    <Combobox
      {...{ id, value, onChange, options }}
      clearable
      placeholder="Type or search scope… e.g. EIFS, Drywall"
      customLabel={scope => `Use "${scope}" as custom scope`}
      noMatch={() => 'No trades found. Type to create a custom scope.'}
    />
  );
}

const DIVISION_OPTIONS = [{ value: '', label: NO_DIVISION }, ...DIVISIONS];

export const DivisionCombobox = ({ id, value, onChange }: Picker) => (
  <Combobox
    {...{ id, value, onChange }}
    free={false}
    options={DIVISION_OPTIONS}
    placeholder="Search by number or name…"
    noMatch={search => `No divisions match "${search}"`}
  />
);

export const isFilled = (text: string | null | undefined): boolean => Boolean(text?.trim());
