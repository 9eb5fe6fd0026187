/*
 * Makes a proposal for the clinic and one for the school out of their saved estimates, then adds a
 * contract for the school, a subcontract template and a clause. Each proposal goes from the
 * estimate tree through totals and draft to HTML, which is saved with the row. Settings, projects
 * and estimates must be there first.
 */
import { STARTER_TEMPLATES } from '../../../src/data/contracts/starter-templates.ts';
import { calcEstimateTotals } from '../../../src/rules/estimating/calculation.ts';
import { treeOf } from '../../../src/rules/estimating/tree.ts';
import { proposalInput, proposalRow } from '../../../src/ui/modules/estimating/proposal/rules.ts';
import { generateProposal } from '../../../src/ui/shared/proposals/generate.ts';
import { data } from '../answer.ts';
import { proposalDraft } from '../proposal.ts';
import type { Sample } from '../sample.ts';

export default async function fillProposals({ api, projects }: Sample) {
  const settings = await api.getSettings();
  async function propose(projectId: number, selectedScopes: string[], status: string, sent_to?: string) {
    const project = (await data(api.getProject(projectId)))!;
    // The school has two estimates, so the order in which the api lists them decides which one is
    // proposed. A project without an estimate throws at the next line.
    const [head] = await data(api.listEstimates(projectId));
    const tree = treeOf((await data(api.getEstimate(head!.id)))!);
    const draft = proposalDraft(tree.estimate, calcEstimateTotals(tree), { project, settings, selectedScopes });
    const { html } = generateProposal(proposalInput(draft, settings));
    // Status and recipient come after the row, so they replace what it holds under those names.
    // Without a recipient sent_at stays undefined too.
    await data(api.saveProposal({ ...proposalRow(draft, html), status, sent_to, sent_at: sent_to && new Date().toISOString() }));
  }
  await propose(projects.clinic, ['Concrete', 'Drywall'], 'Sent', 'facilities@clinic.example');
  await propose(projects.school, [], 'Accepted', 'capital.projects@schoolboard.example');

  const school = (await data(api.getProject(projects.school)))!;
  // The price starts from the baseline amount, or from the contract value if that is empty or 0:
  // 4,850,000 would give 4,831,500.
  await data(
    api.saveCcdcContract({
      project_id: school.id,
      ccdc_type: 'CCDC 2',
      owner_name: school.client_name,
      contractor_name: settings['company_name'],
      contract_price: (school.contract_baseline_amount || school.contract_value || 0) - 18_500,
      contract_date: school.start_date,
      completion_date: school.end_date,
      province: school.province,
      terms_json: JSON.stringify({
        contractNo: 'C-2026-014',
        adviser: 'Whitfield Lindqvist Architects',
        drawings: 'A-001 to A-501, rev. 2',
        specs: 'Divisions 01–33',
        cglLimit: '$5,000,000',
        perfBond: '50',
        lmBond: '50',
        custom: 'No work in occupied areas during school hours.\nHoldback is released in two stages.',
      }),
    }),
  );
  // Depends on the first place in the list, so reordering the starter templates changes this
  // sample.
  const { type, body, variables } = STARTER_TEMPLATES[0]!;
  await data(api.saveContractTemplate({ name: 'Subcontract for school board work', type, body, variables }));
  await data(
    api.saveContractClause({
      title: 'Police record checks',
      category: 'Safety',
      body: 'Everyone who works on the site of {{project_name}} while school is in session shall hold a current police record check.',
    }),
  );
}
