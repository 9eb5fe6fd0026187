import { alias, records } from './operation.ts';

const incidents = records('safety_incidents', {
  list: 'getSafetyIncidents',
  save: 'saveSafetyIncident',
  remove: 'deleteIncident',
  by: 'project_id',
  order: '-date',
  channels: { remove: 'db:delete-safety-incident' },
});
const inspections = records('safety_inspections', {
  list: 'getSafetyInspections',
  save: 'saveSafetyInspection',
  remove: 'deleteSafetyInspection',
  by: 'project_id',
  order: '-date',
});

export const safety = {
  ...incidents,
  getIncidents: alias('getSafetyIncidents', incidents.getSafetyIncidents),
  saveIncident: alias('saveSafetyIncident', incidents.saveSafetyIncident),
  getInspections: alias('getSafetyInspections', inspections.getSafetyInspections),
  saveInspection: alias('saveSafetyInspection', inspections.saveSafetyInspection),
  deleteInspection: alias('deleteSafetyInspection', inspections.deleteSafetyInspection),
  ...records('toolbox_talks', {
    list: 'getToolboxTalks',
    save: 'saveToolboxTalk',
    remove: 'deleteToolboxTalk',
    by: 'project_id',
    order: '-date',
  }),
  ...records('whmis_log', { list: 'getWhmis', save: 'saveWhmis', remove: 'deleteWhmis', by: 'project_id', order: 'product_name' }),

  // No screen calls these.
  ...inspections,
};
