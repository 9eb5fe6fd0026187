import { type Id, records, type Saved, write } from './operation.ts';

export const sustainability = {
  // No screen calls these.
  ...records('carbon_factors', {
    list: 'getCarbonFactors',
    save: 'saveCarbonFactor',
    remove: 'deleteCarbonFactor',
    order: 'category, name',
  }),
  seedCarbonFactors: write<() => { added: number }>(),
  ...records('sustainability_entries', {
    list: 'getSustainabilityEntries',
    remove: 'deleteSustainabilityEntry',
    by: 'project_id',
    order: '-entry_date, -id',
    all: { limit: 500 },
  }),
  saveSustainabilityEntry: write<(entry: Saved<'sustainability_entries'>) => { id: Id }>(),
  ...records('leed_credits', {
    list: 'getLeedCredits',
    save: 'saveLeedCredit',
    remove: 'deleteLeedCredit',
    by: 'project_id',
    order: 'category, credit_code',
  }),
  seedLeedCredits: write<(project: Id) => { added: number }>(),
  ...records('waste_diversion', {
    list: 'getWasteDiversion',
    save: 'saveWasteDiversion',
    remove: 'deleteWasteDiversion',
    by: 'project_id',
    order: '-entry_date, -id',
    all: { limit: 500 },
  }),
};
