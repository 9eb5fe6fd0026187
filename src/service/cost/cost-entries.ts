import type { cost } from '../../contract/cost.ts';
import type { Handlers } from '../../contract/operation.ts';
import { rows } from '../core/database.ts';
import { pageOf } from '../core/page.ts';

const LARGEST_PAGE = 5000;
const USUAL_PAGE = 2000;

export const costEntries: Handlers<typeof cost, 'getCostEntries'> = {
  getCostEntries: (project, page) =>
    rows(
      'select * from cost_entries where project_id = ? order by entry_date desc, id desc limit ? offset ?',
      project,
      ...pageOf({ limit: USUAL_PAGE, ...page }, LARGEST_PAGE),
    ),
};
