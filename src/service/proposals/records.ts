import type { Handlers, Saved } from '../../contract/operation.ts';
import type { proposals } from '../../contract/proposals.ts';
import { inTransaction, rowById, rows, value } from '../core/database.ts';
import { knownFields, upsert } from '../core/writer.ts';

const PROJECT_CLIENT = "coalesce(nullif(trim(p.client_name), ''), trim(p.client), '')";

/** A proposal may be for another client than its project's, such as the general contractor. It then keeps the name that it was saved with. */
function clientNote({ project_id, client_name }: Saved<'proposals'>): Pick<Saved<'proposals'>, 'meta_json'> {
  if (client_name === undefined) return {};
  const other = `select 1 from projects p where id = ? and ${PROJECT_CLIENT} <> trim(?)`;
  const isOther = client_name && value(other, project_id, client_name);
  return { meta_json: isOther ? JSON.stringify({ own_client: true }) : null };
}

export const proposalRecords: Handlers<typeof proposals> = {
  /** Without the rendered documents. The client is the project's present one, unless the proposal is for another or has no project. */
  getProposals: project =>
    rows(
      `select r.id, r.project_id, r.estimate_id, r.bid_id, r.proposal_no, r.name, r.total_amount, r.tax_amount, r.subtotal, r.include_tax,
         r.status, r.sent_to, r.sent_at, r.selected_scopes_json, r.created_at, r.updated_at, p.name as project_name, p.project_code,
         iif(r.bid_id is null, coalesce(e.province, p.province), null) as province,
         iif(p.id is null or iif(json_valid(r.meta_json), r.meta_json ->> 'own_client', 0), r.client_name, ${PROJECT_CLIENT}) as client_name
       from proposals r left join projects p on p.id = r.project_id left join estimates e on e.id = r.estimate_id
       where @project is null or r.project_id = @project order by julianday(r.updated_at) desc, r.id desc`,
      { project: project || null },
    ),

  getProposal: id => rowById('proposals', id),

  /** Saves of one number for one estimate land on one row, also when the builder does not know its id yet. */
  saveProposal: proposal =>
    inTransaction(() => {
      const now = new Date().toISOString();
      const fields = { ...knownFields('proposals', proposal), ...clientNote(proposal), updated_at: now };
      const id =
        proposal.id ||
        value<number>(
          'select id from proposals where proposal_no = ? and estimate_id = ? order by id',
          proposal.proposal_no || null,
          proposal.estimate_id || null,
        );
      return id ? upsert('proposals', { ...fields, id }, id) : upsert('proposals', { ...fields, created_at: now });
    }),
};
