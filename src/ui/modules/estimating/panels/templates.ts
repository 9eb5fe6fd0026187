/** Which trade templates belong to a scope, and how the lines of an estimate and of a template turn into each other. */
import { TRADE_PRESETS } from '../../../../data/estimating/trade-presets.ts';
import type { Component, Trade } from '../../../../rules/estimating/tree.ts';
import { sameText } from '../../../../rules/values/text.ts';
import { groupBy, normalized, num, searchable } from '../../../../rules/values/values.ts';
import type { Row } from '../../../../schema/tables.ts';

export type TemplateHead = Row<'trade_templates'>;

/** "Drywall — Standard #2" is "drywall". */
const nameKey = (name: string) =>
  name
    .toLowerCase()
    .replace(/\s*#\s*\d+\s*$/, '')
    .replace(/\s*[—–-]\s*standard\s*$/, '')
    .replace(/[^a-z0-9]+/g, ' ')
    .trim();

/** The trades whose templates are added to this scope instead of creating a new one. */
export function matchingTradeNames(
  templates: readonly TemplateHead[],
  scope: Pick<Trade, 'name' | 'template_id'> | undefined,
): Set<string> {
  if (!scope) return new Set();
  const origin = templates.find(({ id }) => id === scope.template_id);
  const scopeKey = nameKey(scope.name);
  const fitsScope = (key: string) => key === scopeKey || (key.length >= 3 && (scopeKey.startsWith(key) || key.startsWith(scopeKey)));
  const matches = ({ trade_name, template_name }: TemplateHead) =>
    (origin && nameKey(origin.trade_name) === nameKey(trade_name)) ||
    (scopeKey !== '' && [trade_name, template_name || trade_name].map(nameKey).some(fitsScope));
  return new Set(templates.filter(matches).map(template => template.trade_name));
}

export interface TemplateGroup {
  name: string;
  color: string;
  isPreset: boolean;
  templates: TemplateHead[];
}

/** What the templates panel lists for a search: the user's own templates, and the curated ones by trade with the matching trades first. */
export function listTemplates(templates: readonly TemplateHead[], matching: ReadonlySet<string>, search: string) {
  const isFound = (name: string) => searchable(name).includes(searchable(search));
  const own = templates.filter(template => template.is_seeded !== 1 && (isFound(template.template_name) || isFound(template.trade_name)));
  const curated = groupBy(
    templates.filter(template => template.is_seeded === 1),
    template => template.trade_name,
  );
  const presetColours = new Map(TRADE_PRESETS.map(({ name, color }) => [name, color]));
  const groups = [...new Set([...presetColours.keys(), ...curated.keys()])]
    .map(
      (name): TemplateGroup => ({
        name,
        color: presetColours.get(name) ?? '#64748b',
        isPreset: presetColours.has(name),
        templates: (curated.get(name) ?? [])
          .filter(template => isFound(name) || isFound(template.template_name))
          .sort((a, b) => num(b.is_default) - num(a.is_default)),
      }),
    )
    .filter(group => isFound(group.name) || group.templates.length > 0)
    .sort((a, b) => Number(matching.has(b.name)) - Number(matching.has(a.name)));
  return { own, groups };
}

/** The wall types of a scope: those filed under its very name, else under a name that holds it or is part of it. Defaults first. */
export function templatesOfTrade(templates: readonly TemplateHead[], tradeName: string): TemplateHead[] {
  const name = normalized(tradeName);
  const exact = templates.filter(template => template.trade_name === tradeName);
  const isAlike = (template: TemplateHead) =>
    normalized(template.trade_name).includes(name) || name.includes(normalized(template.trade_name));
  return (exact.length > 0 ? exact : templates.filter(isAlike)).sort(
    (a, b) => num(b.is_default) - num(a.is_default) || a.template_name.localeCompare(b.template_name),
  );
}

/** A line of an estimate as a line of a template. Wastage and formulas are kept also without the rates. */
export const templateLineOf = (line: Component, includesRates: boolean) => ({
  name: line.name || '',
  description: line.description || '',
  subcategory: line.subcategory || null,
  unit: line.unit || 'sqft',
  default_labour_rate: includesRates ? num(line.labour_rate) : 0,
  default_material_rate: includesRates ? num(line.material_rate) : 0,
  default_wastage_pct: num(line.material_wastage_pct),
  labour_wastage_pct: num(line.labour_wastage_pct),
  material_wastage_pct: num(line.material_wastage_pct),
  tax_applicable: Number(line.tax_applicable !== 0),
  pcs_length: line.pcs_length || null,
  min_charge: num(line.min_charge),
  qty_inherits: Number(line.qty_inherits === 1),
  calc_mode: line.calc_mode || null,
  calc_factor: num(line.calc_factor) || 1,
  stud_spacing_in: num(line.stud_spacing_in) || null,
  is_equipment: Number(line.is_equipment === 1),
  is_allowance: Number(line.is_allowance === 1),
});

/** The fields of an estimate line that a template's line fills. */
export function componentFromTemplate(line: Row<'template_components'>, assemblyUnit?: string | null): Partial<Component> {
  const isLumpSum = sameText(assemblyUnit, 'ls') && sameText(line.unit, 'ls') && !line.qty_inherits && !line.calc_mode;
  return {
    name: line.name,
    description: line.description || '',
    unit: line.unit || 'sqft',
    subcategory: line.subcategory || '',
    qty: isLumpSum ? 1 : null,
    labour_rate: num(line.default_labour_rate),
    material_rate: num(line.default_material_rate),
    labour_wastage_pct: num(line.labour_wastage_pct),
    material_wastage_pct: num(line.material_wastage_pct) || num(line.default_wastage_pct),
    tax_applicable: line.tax_applicable ?? 1,
    pcs_length: line.pcs_length || null,
    min_charge: num(line.min_charge),
    qty_inherits: line.qty_inherits ?? 0,
    calc_mode: line.calc_mode || null,
    calc_factor: num(line.calc_factor) || 1,
    stud_spacing_in: num(line.stud_spacing_in) || null,
    is_equipment: Number(line.is_equipment === 1),
    is_allowance: Number(line.is_allowance === 1),
    is_custom: 0,
  };
}
