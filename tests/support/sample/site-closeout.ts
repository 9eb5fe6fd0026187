/*
 * Fills the school project with warranties, closeout items, risks, lessons, client selections, an
 * approval request and a payment. The text tables hold what differs from row to row, and the loops
 * add the project, the people and the computed fields. Dates are written as day offsets and turned
 * into real dates by `day`. Change orders are read here and not created, so they must be filled in
 * earlier for the approval to point at one.
 */
import type { Saved } from '../../../src/contract/operation.ts';
import { data } from '../answer.ts';
import { type Sample, textTable } from '../sample.ts';

const warranties = `
item_name                     warranty_type  provided_by               start  end
Two-ply roofing membrane      Manufacturer   Lakeshore Roofing Supply  -40    7265
Curtain wall and sealed units  Extended      Northwind Glazing         -20    1806
Site concrete and curbs       Workmanship    Dufferin Forming          -300   65
`;

const risks = `
risk_id  category       description                                                probability  impact  level     status
R-001    Schedule       Rooftop units arrive after the building must be closed in  4            4       Critical  Active
R-002    Financial      Price escalation on electrical switchgear                  3            4       High      Open
R-003    Weather        Masonry lost to cold snaps before hoarding is up           3            2       Medium    Mitigated
R-004    Subcontractor  Millwork shop is over capacity in spring                   2            2       Low       Open
`;

const lessons = `
category     description                                              recommendation                                    cost_impact  schedule_impact
Procurement  Door hardware was ordered after the frames were set      Release hardware together with the frames         6400         8
Design       Sprinkler heads clashed with the acoustic ceiling clouds  Hold a ceiling coordination review before rough-in  48250      5
Safety       Weekly ladder checks cut near misses by half             Start the checks in the first week of every job   0            0
`;

const selections = `
category  item                          room               allowance  selected_cost  status
Flooring  Sprung maple sports floor     Gymnasium          86000      91250          approved
Tile      Porcelain wall tile           Washrooms          18500      17200          approved
Paint     Accent colours for corridors  Levels 1 and 2     4000       4000           pending
`;

export default async function fillCloseout({ api, day, projects }: Sample) {
  const project_id = projects.school;
  // `start` and `end` are taken out of the row because they are offsets for `day`; the rest of the
  // row is saved as it stands.
  for (const { start, end, ...warranty } of textTable<Saved<'warranties'> & { start: number; end: number }>(warranties)) {
    const { id } = await data(api.saveWarranty({ ...warranty, project_id, start_date: day(start), end_date: day(end) }));
    const claim = { date: day(-8), description: 'Curb spalling at the bus loop', claimed_by: 'Amélie Charbonneau' };
    // Just the warranty that ends soonest gets a claim: its offset of 65 is below 90, while 1806
    // and 7265 are not. The claim needs the id that saving the warranty returned, so it has to
    // come second.
    if (end < 90) await data(api.saveWarrantyClaim({ ...claim, project_id, warranty_id: id }));
  }
  for (const item_label of ['Final contract value confirmed', 'WSIB / WCB clearance certificate received']) {
    await data(
      api.saveCloseoutItem({
        project_id,
        section_key: 'financial',
        item_label,
        completed: 1,
        completed_by: 'Dana Okafor',
        completed_date: day(-6),
      }),
    );
  }
  for (const risk of textTable<Saved<'risks'>>(risks)) {
    // The score is worked out from the two ratings, so it can't disagree with the table: 4 × 4
    // gives 16 for R-001, and 3 × 2 gives 6 for R-003.
    await data(
      api.saveRisk({ ...risk, project_id, risk_score: risk.probability! * risk.impact!, owner: 'Dana Okafor', response: 'Mitigate' }),
    );
  }
  for (const lesson of textTable<Saved<'lessons_learned'>>(lessons))
    await data(api.saveLessonLearned({ ...lesson, project_id, created_by: 'Dana Okafor' }));
  for (const selection of textTable<Saved<'client_selections'>>(selections)) {
    // The cost impact is what was chosen less the allowance, so its sign matters: the floor gives
    // 91250 - 86000 = 5250 over, the tile 17200 - 18500 = -1300, a saving, and the paint 0.
    await data(
      api.saveClientSelection({
        ...selection,
        project_id,
        deadline: day(14),
        cost_impact: selection.selected_cost! - selection.allowance!,
      }),
    );
  }
  const client_email = 'a.charbonneau@maplegrove.example';
  // Takes the last change order in the list as returned. With an empty list this is undefined, and
  // the approval is then sent without a change order id.
  const changeOrder = (await data(api.getChangeOrders(project_id))).at(-1);
  await data(
    api.saveClientCoApproval({
      project_id,
      change_order_id: changeOrder?.id,
      client_name: 'Amélie Charbonneau',
      client_email,
      sent_at: `${day(-1)}T15:00:00.000Z`,
    }),
  );
  await data(api.saveClientPayment({ project_id, amount: 12_400, client_email, payment_method: 'card' }));
}
