import type { Row } from '../schema/tables.ts';
import { type Id, read, records, type Saved, write } from './operation.ts';

export const financing = {
  ...records('financing_sources', {
    list: 'getFinancingSources',
    save: 'saveFinancingSource',
    remove: 'deleteFinancingSource',
    by: 'project_id',
    order: 'id',
    parts: { loan_draws: 'financing_source_id' },
  }),
  ...records('loan_draws', {
    list: 'getLoanDraws',
    save: 'saveLoanDraw',
    remove: 'deleteLoanDraw',
    by: 'project_id',
    order: '-draw_date',
  }),
  ...records('draw_schedules', {
    list: 'getDrawSchedules',
    save: 'saveDrawSchedule',
    remove: 'deleteDrawSchedule',
    by: 'project_id',
    order: 'draw_number',
  }),
  ...records('draw_requests', {
    list: 'getDrawRequests',
    save: 'saveDrawRequest',
    remove: 'deleteDrawRequest',
    by: 'project_id',
    order: 'draw_number, -requested_at',
  }),

  // No screen calls these.
  getBondingCapacity: read<() => Row<'bonding_capacity'> | null>(),
  saveBondingCapacity: write<(capacity: Saved<'bonding_capacity'>) => { id: Id }>(),
  getBondedInFlight: read<() => { bonded_in_flight: number }>(),
};
