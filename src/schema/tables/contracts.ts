/*
 * Declares the contracts of a project and the templates and clauses for writing them. Only
 * ccdc_contracts has a project_id, so the templates and clauses are shared between projects and
 * stay when one is deleted.
 */
import { date, integer, now, real, table, text } from '../columns.ts';

export const contracts = {
  ccdc_contracts: table(
    {
      project_id: integer().references('projects'),
      ccdc_type: text().required(),
      owner_name: text(),
      contractor_name: text(),
      contract_price: real(0),
      contract_date: date(),
      completion_date: date(),
      province: text(),
      terms_json: text(),
      generated_at: text(now),
    },
    { byProject: true },
  ),
  contract_templates: table({
    name: text(),
    type: text(),
    body: text(),
    variables: text(),
    created_at: text(now),
    updated_at: text(now),
  }),
  contract_clauses: table({
    title: text().required(),
    category: text(),
    body: text(),
    created_at: text(now),
    updated_at: text(now),
  }),
};
