import type { Handlers } from '../../contract/operation.ts';
import type { sustainability } from '../../contract/sustainability.ts';
import { carbonFactors, leedCredits } from '../../data/sustainability.ts';
import { strictNum } from '../../rules/values/values.ts';
import { rowById } from '../core/database.ts';
import { upsert } from '../core/writer.ts';
import { addMissingRows } from '../seeds/missing-rows.ts';

export const sustainabilityRecords: Handlers<typeof sustainability, 'saveSustainabilityEntry' | 'seedCarbonFactors' | 'seedLeedCredits'> = {
  /** An update that leaves out quantity or factor keeps the stored one. */
  saveSustainabilityEntry(entry) {
    const stored = rowById('sustainability_entries', entry.id);
    const { qty, kg_co2e_per_unit } = { ...stored, ...entry };
    return upsert('sustainability_entries', { ...entry, total_kg_co2e: strictNum(qty) * strictNum(kg_co2e_per_unit) }, entry.id);
  },
  seedCarbonFactors: () =>
    addMissingRows(
      'carbon_factors',
      'name',
      carbonFactors.map(([name, category, unit, kg_co2e_per_unit, source]) => ({ name, category, unit, kg_co2e_per_unit, source })),
    ),
  seedLeedCredits(project) {
    if (!project) throw new Error('Select a project first');
    const credits = leedCredits.map(([category, credit_code, credit_name, possible_points]) => ({
      category,
      credit_code,
      credit_name,
      possible_points,
      achieved_points: 0,
      status: 'planned',
    }));
    return addMissingRows('leed_credits', 'credit_code', credits, project);
  },
};
