import type { estimating } from '../../contract/estimating.ts';
import type { estimatingLibrary } from '../../contract/estimating-library.ts';
import type { Handlers, Id } from '../../contract/operation.ts';
import { todayIso } from '../../rules/values/dates.ts';
import { num, strictNum } from '../../rules/values/values.ts';
import { inTransaction, run, value } from '../core/database.ts';
import { insertRow } from '../core/writer.ts';
import { rowInserter } from './row-inserter.ts';
import { touchEstimate } from './tree.ts';

export const takeoffSessions: Handlers<typeof estimatingLibrary> = {
  /** An update never moves a session to another project. */
  takeoffSaveSession({ id, project_id, name, pdf_name }) {
    if (!id) return insertRow('takeoff_sessions', { project_id, name, pdf_name });
    run(`update takeoff_sessions set name = ?, pdf_name = ?, updated_at = datetime('now') where id = ?`, name, pdf_name, id);
    return { id };
  },

  takeoffSavePageScale({ session_id, page_num, px_per_ft }) {
    run('insert or replace into takeoff_page_scales (session_id, page_num, px_per_ft) values (?, ?, ?)', session_id, page_num, px_per_ft);
    return { ok: true };
  },
};

export const takeoffImport: Handlers<typeof estimating, 'importTakeoffTrade'> = {
  /** Adds one measured assembly to the estimate's trade of that name, or to a new trade. */
  importTakeoffTrade({ estimateId: estimate_id, trade, assembly = {}, components = [] }) {
    if (!estimate_id) throw new Error('estimateId required');
    if (!trade?.name) throw new Error('trade with name required');
    return inTransaction(() => {
      const trade_id =
        value<Id>('select id from estimate_trades where estimate_id = ? and name = ? order by id', estimate_id, trade.name) ??
        insertRow('estimate_trades', { estimate_id, name: trade.name, color: trade.color || '#3b82f6', sort_order: trade.sort_order || 99 })
          .id;
      const assembly_id = insertRow('estimate_assemblies', {
        estimate_id,
        trade_id,
        name: assembly.name || `Takeoff — ${todayIso()}`,
        sort_order: assembly.sort_order || 1,
        primary_qty: assembly.primary_qty || 0,
      }).id;
      const insertComponent = rowInserter('estimate_components');
      components.forEach((item, index) => {
        const component = {
          name: item.name || item.description || 'Item',
          description: item.description || '',
          qty: strictNum(item.qty) || 1,
          unit: item.unit || 'ea',
          material_rate: num(item.unit_cost) || num(item.unit_price),
          sort_order: item.sort_order ?? index + 1,
          notes: item.notes || '',
        };
        insertComponent(component, { estimate_id, assembly_id });
      });
      touchEstimate(estimate_id);
      return { trade_id, assembly_id, components: components.length };
    });
  },
};
