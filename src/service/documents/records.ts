import type { documents } from '../../contract/documents.ts';
import type { Handlers } from '../../contract/operation.ts';
import { roundCents } from '../../rules/values/money.ts';
import { SQL_RFI_OPEN } from '../../rules/values/statuses.ts';
import { num, sumOf } from '../../rules/values/values.ts';
import type { Row } from '../../schema/tables.ts';
import { rows } from '../core/database.ts';

export const documentRecords: Handlers<typeof documents> = {
  getDocuments: (project, folder) =>
    rows(
      'select * from documents where project_id = @project and (@folder is null or folder = @folder or type = @folder) order by folder, title',
      { project, folder: folder || null },
    ),

  /** Older RFIs hold their impacts as a flag and an amount. */
  getRFIImpactRollup(project) {
    const open = rows<Row<'rfis'>>(`select * from rfis where project_id = ? and ${SQL_RFI_OPEN}`, project);
    const costs = open.map(rfi => num(rfi.cost_impact, rfi.cost_impact_flag === 1 ? num(rfi.cost_impact_amount) : 0));
    const days = open.map(rfi => num(rfi.schedule_impact, rfi.schedule_impact_flag === 1 ? num(rfi.schedule_impact_days) : 0));
    return {
      openCount: open.length,
      pendingCostImpact: roundCents(sumOf(costs, num)),
      pendingScheduleDays: sumOf(days, num),
      costImpactCount: costs.filter(cost => cost > 0).length,
      scheduleImpactCount: days.filter(delay => delay > 0).length,
    };
  },
};
