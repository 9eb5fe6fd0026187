import type { estimatingLibrary } from '../../contract/estimating-library.ts';
import type { Handlers } from '../../contract/operation.ts';
import { run } from '../core/database.ts';
import { insertRow } from '../core/writer.ts';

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
