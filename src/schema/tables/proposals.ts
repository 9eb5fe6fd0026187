/*
 * Declares proposals and the templates for their text. The repair that drops repeated saves
 * compares proposal_no and estimate_id, takes the higher id as the later save, and spares rows
 * with a sent_at or a status other than Draft. A proposal without a number or an estimate never
 * counts as a copy.
 */
import { integer, now, real, table, text } from '../columns.ts';

export const proposals = {
  proposals: table(
    {
      project_id: integer(),
      estimate_id: integer(),
      bid_id: integer(),
      proposal_no: text(),
      name: text().required(),
      client_name: text(),
      total_amount: real(0),
      tax_amount: real(0),
      subtotal: real(0),
      include_tax: integer(0),
      status: text('Draft'),
      selected_scopes_json: text(),
      html: text(),
      meta_json: text(),
      sent_to: text(),
      sent_at: text(),
      created_at: text(now),
      updated_at: text(now),
    },
    { byProject: true, indexes: [{ name: 'idx_proposals_estimate', on: 'estimate_id' }] },
  ),
  proposal_templates: table(
    {
      scope: text().required(),
      name: text().required(),
      html: text().required(),
      is_default: integer(0),
      created_at: text(now),
      updated_at: text(now),
    },
    { closed: true, indexes: [{ name: 'idx_proposal_templates_scope', on: 'scope' }] },
  ),
};
