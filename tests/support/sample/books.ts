/*
 * Fills the sample's financial books: a construction loan with its draws, equipment, an accrual,
 * overhead pools and vendor business numbers. The loan is saved first because its id goes into the
 * draws, and a single draw row spreads into a draw, a schedule entry, a request and, once drawn, a
 * journal entry. Pools likewise come before the allocations that point to them. Most records
 * belong to the school project, though overhead is also allocated to the condos.
 */
import type { Saved } from '../../../src/contract/operation.ts';
import { isDrawn } from '../../../src/rules/values/statuses.ts';
import { drawEntry } from '../../../src/ui/modules/financing/rules.ts';
import { data } from '../answer.ts';
import { type Sample, textTable } from '../sample.ts';

/**
 * `age` is the number of days since the draw date.
 */
const draws = `
draw_number  amount   status     age  description
1            480000   funded     170  Site work and foundations
2            655000   funded     110  Structure and roof deck
3            590000   approved   45   Envelope closed in
4            412500   submitted  4    Mechanical and electrical rough-in
`;

const assets = `
name                             category     purchase_cost  salvage_value  useful_life_months  depreciation_method  declining_rate  cca_class  age
Articulating Boom Lift 60 ft     Equipment    84500          9000           96                  declining-balance    0.3             43         820
Crew Cab Pickup, Unit 12         Vehicle      61900          8000           72                  declining-balance    0.3             10         410
Frame Scaffolding, 120 Sections  Scaffolding  27600          2400           120                 straight-line        0.2             8          1300
`;

/**
 * Keys must equal the saved vendor names exactly, since the last loop looks them up by name.
 */
const businessNumbers: Record<string, string> = {
  'Bayline Mechanical': '813245677RC0001',
  'Donlands Sealant Supply': '827419052RC0001',
  'Escarpment Electric': '845120930RC0001',
  'Northline Panel Supply': '862073145RC0001',
  'Peel Roofing Supply': '879306124RC0001',
};

export default async function fillBooks({ api, day, projects }: Sample) {
  const project_id = projects.school;
  // Takes the year from the first four characters of today's date string; it serves as the period
  // of the overhead records.
  const year = day(0).slice(0, 4);

  // Kept apart from the save call because the journal entries and the draw requests read it again.
  const loan = { source_name: 'East Addition Construction Loan', lender: 'Lakeshore Credit Union', total_facility: 3_200_000 };
  const { id: financing_source_id } = await data(
    api.saveFinancingSource({ ...loan, project_id, interest_rate: 0.0685, maturity_date: day(280) }),
  );
  await data(api.saveFinancingSource({ project_id, source_name: "Owners' Equity", type: 'Equity', total_facility: 400_000 }));
  for (const { age, ...fields } of textTable<Saved<'loan_draws'> & { draw_number: number; age: number }>(draws)) {
    const draw = { ...fields, project_id, financing_source_id, draw_date: day(-age) };
    await data(api.saveLoanDraw(draw));
    // Money reaches the ledger only for draws that `isDrawn` accepts, and the same test decides
    // below whether a request shows an approved amount and an inspection.
    if (isDrawn(draw)) await data(api.saveJournalEntry(drawEntry(draw, loan)));

    const { draw_number, amount, status } = draw;
    // The plan is a flat 600,000 per draw, so draw 1 lands 120,000 under it and draw 2 55,000
    // over.
    await data(
      api.saveDrawSchedule({ project_id, draw_number, status, planned_date: day(-age), planned_amount: 600_000, notes: draw.description }),
    );
    // The request asks for 12,500 more than the draw and precedes it by nine days, with the
    // inspection four days before. Draw 1, aged 170, was requested 179 days ago for 492,500.
    // Spreading `false` adds no fields, so undrawn requests lack the approval and unfunded ones
    // the funding date.
    await data(
      api.saveDrawRequest({
        project_id,
        draw_number,
        status,
        requested_at: day(-age - 9),
        lender_name: loan.lender,
        amount_requested: amount! + 12_500,
        ...(isDrawn(draw) && { amount_approved: amount, inspector_name: 'Nadia Kowalczyk', inspection_date: day(-age - 4) }),
        ...(status === 'funded' && { funded_date: day(-age) }),
      }),
    );
  }

  for (const { age, cca_class, ...asset } of textTable<Saved<'assets'> & { age: number }>(assets)) {
    await data(api.saveAsset({ ...asset, project_id, cca_class: String(cca_class), purchase_date: day(-age) }));
  }
  await data(
    api.saveJournalEntry({
      project_id,
      entry_date: day(-26),
      reference: 'JE-014',
      description: 'Accrue drywall delivered and not yet billed',
      debit_account: 'Material Expense',
      credit_account: 'Accounts Payable',
      amount: 18_420,
      type: 'accrual',
      notes: 'Reverse when the bill arrives',
    }),
  );

  const office = await data(
    api.saveOverheadPool({ name: 'Office G&A', period: year, amount: 640_000, basis: 'percent_of_direct', rate: 4.5 }),
  );
  const yard = await data(
    api.saveOverheadPool({ name: 'Yard and Small Tools', period: year, amount: 96_000, basis: 'rate_per_hour', rate: 3.25 }),
  );
  // The base is money for the office pool but hours for the yard: 4.5% of 1,150,000 is 51,750, and
  // 4,280 hours at 3.25 make 13,910. The amounts are literals, so a changed rate or base needs a
  // new amount.
  for (const [pool, project, direct_cost_base, allocation_amount] of [
    [office, projects.school, 1_150_000, 51_750],
    [office, projects.condos, 2_040_000, 91_800],
    [yard, projects.school, 4_280, 13_910],
  ] as const) {
    await data(api.saveOverheadAllocation({ pool_id: pool.id, project_id: project, period: year, direct_cost_base, allocation_amount }));
  }

  // Vendors without an entry in the map are left untouched.
  for (const { id, name } of await data(api.getVendors())) {
    if (name in businessNumbers) await data(api.saveVendor({ id, name, recipient_type: '3', bn15: businessNumbers[name] }));
  }
}
