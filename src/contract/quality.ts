import { alias, type Id, records, type Saved, write } from './operation.ts';

const reports = records('ncrs', { list: 'getNCRs', save: 'saveNCR', remove: 'deleteNCR', by: 'project_id', order: 'ncr_number' });

export const quality = {
  ...records('quality_inspections', {
    list: 'getQualityInspections',
    save: 'saveQualityInspection',
    remove: 'deleteQualityInspection',
    by: 'project_id',
    order: '-date',
  }),
  ...reports,
  getNcrs: alias('getNCRs', reports.getNCRs),
  saveNcr: alias('saveNCR', reports.saveNCR),
  deleteNcr: alias('deleteNCR', reports.deleteNCR),
  ...records('deficiency_items', { list: 'getDeficiencies', remove: 'deleteDeficiency', by: 'project_id', order: 'item_number' }),
  saveDeficiency: write<(deficiency: Saved<'deficiency_items'>) => { id: Id }>(),
};
