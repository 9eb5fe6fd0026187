/*
 * Adds leads, bidders and the paperwork of a tender to the sample company through the API. Text
 * tables become records first, and their `days` column is turned into dates before saving. The
 * later steps need bids that are already in the tracker: each one is completed, and the first then
 * receives the packages, the leveling sheet and the comparison. The quotes supply the bidder names
 * for both of these.
 */
import type { Saved } from '../../../src/contract/operation.ts';
import { addDaysIso } from '../../../src/rules/values/dates.ts';
import { levelBids } from '../../../src/ui/modules/bid-management/leveling/rules.ts';
import { data } from '../answer.ts';
import { type Sample, textTable } from '../sample.ts';

/**
 * Columns need at least two blanks between them, while a single blank stays inside a cell, as in
 * "RFP / Tender". Positive `days` lie ahead and negative ones are past.
 */
const leads = `
company_name                         contact_name      stage        source           estimated_value  probability  project_type   location         days
Credit Valley Conservation           Noor Haddad       prospect     RFP / Tender     860000           15           Institutional  Mississauga, ON  4
Brant Street Family Medicine         Dr. Elaine Cho    prospect     Website          310000           20           Renovation     Burlington, ON   9
Harbourfront Cold Storage Inc.       Gord MacIntyre    qualified    Referral         4250000          35           Industrial     Hamilton, ON     2
St. Casimir Parish Hall Committee    Teresa Wojcik     proposal     Existing Client  720000           55           Institutional  Toronto, ON      6
Lakeshore Seniors Housing Co-op      Martin Osei       negotiation  Partner          6900000          75           Mixed Use      Oakville, ON     1
Dundas Valley Montessori             Claire Beaumont   won          Referral         1140000          100          Institutional  Dundas, ON       -20
Pinnacle Self Storage                Vik Sandhu        lost         Cold Call        2300000          0            Commercial     Milton, ON       -35
Grand River Brewing Company          Sam Kowalczyk     on_hold      Trade Show       540000           25           Commercial     Cambridge, ON    45
`;

const bidders = `
company_name               contact_name    phone         email                          trades              status
Caledon Forming Ltd.       Tony Marchetti  905-555-0110  bids@caledonforming.example    Concrete, Formwork  Approved
Durham Concrete & Drain    Alison Reid     905-555-0164  areid@durhamconcrete.example   Concrete            Approved
Escarpment Electric        Joanne Sykes    905-555-0177  estimating@escarpment.example  Electrical          Approved
Ironwood Structural Steel  Paul Desrosiers  519-555-0128  paul@ironwood.example         Structural Steel    Pending
Simcoe Foundations Inc.    Harjit Bains    705-555-0151  harjit@simcoefound.example     Concrete, Shoring   Approved
`;

const packages = `
scope             description                                  estimated_value  status  days
Concrete          Footings, foundation walls and slab on grade  118000          Draft   5
Structural Steel  Lintels and mezzanine framing                64000            Issued  7
Electrical        Power, lighting and fire alarm               92500            Draft   9
`;

/**
 * Each quote has another layout: numbered lines with dollar signs and a total, bars, and tabs. The
 * items differ too, as the second has no reinforcing steel but adds winter heat. The names also
 * occur among the bidders above.
 */
const quotes = {
  'Caledon Forming Ltd.':
    '1. Excavation and backfill  $18,500\n2. Formwork for footings  $32,000\n3. Reinforcing steel  $21,400\n4. Concrete pour  $44,200\nTotal  $116,100',
  'Durham Concrete & Drain':
    'Excavation, backfill | 17,250\nFootings formwork | 34,900\nConcrete pour and finish | 46,800\nWinter heat | 3,500',
  'Simcoe Foundations Inc.':
    'Excavation and backfill\t19,900\nFormwork for footings\t30,750\nReinforcing steel\t22,980\nConcrete pour\t43,100',
};

export default async function fillBids({ api, day }: Sample) {
  // `days` is taken out here because it is only a help for the dates and not a field to save.
  for (const { days, ...lead } of textTable<Saved<'leads'> & { days: number }>(leads)) {
    // With 4 days the follow-up is in 4 days and the bid is due in 34. With -20 the lead only gets
    // a closing date 20 days ago.
    const dates = days > 0 ? { next_follow_up: day(days), bid_due_date: day(days + 30) } : { expected_close_date: day(days) };
    // The activity below needs the id that this save returns.
    const { id } = await data(api.saveLead({ ...lead, ...dates, assigned_to: 'Dana Okafor' }));
    await data(
      api.saveLeadActivity({
        lead_id: id,
        type: 'call',
        subject: 'First call',
        body: `Went through scope and timing with ${lead.contact_name}.`,
      }),
    );
  }
  for (const bidder of textTable<Saved<'bidder_registry'>>(bidders)) await data(api.saveBidder(bidder));

  const bids = await data(api.getBidTracker());
  for (const { id, status, estimated_value } of bids) {
    const price = estimated_value ?? 0;
    // For any other status this is `false`, and spreading `false` adds no fields. A lost bid of
    // 500,000 gets a winning amount of 480,000.
    const result = status === 'Lost' && {
      bid_amount: price,
      loss_reason: 'Price',
      winning_bidder: 'Northgate Builders',
      winning_amount: price * 0.96,
    };
    await data(api.saveBidTracker({ id, tender_type: 'Open / Public Tender', bid_security: 'Bid bond 10%', ...result }));
  }

  // The first bid is the one that the tabs open on.
  const { id: bid_tracker_id, bid_due_date } = bids[0]!;
  for (const { days, ...pkg } of textTable<Saved<'bid_packages'> & { days: number }>(packages)) {
    // Counts back from the due date of the bid, so the package with 5 days is due five days before
    // it.
    await data(api.saveBidPackage({ ...pkg, bid_tracker_id, due_date: addDaysIso(bid_due_date, -days) }));
  }
  const sheet = Object.entries(quotes).map(([name, rawText], index) => ({ id: index + 1, name, rawText }));
  // The leveled result comes from the same sheet that is saved beside it, so both refer to the
  // same bidder ids, 1 to 3.
  await data(api.saveBidLeveling({ bid_tracker_id, bidders: sheet, leveled: levelBids(sheet) }));
  // Each bidder gives two pairs, keyed by division and name with two underscores between. The
  // third has 9,500 - 2 × 750 = 8,000 for division 01 and 97,600 + 2 × 1,900 = 101,400 for
  // division 03, both stored as text.
  const amounts = sheet.flatMap(({ name }, index) => [
    [`Division 01 - General Requirements__${name}`, String(9_500 - index * 750)],
    [`Division 03 - Concrete__${name}`, String(97_600 + index * 1_900)],
  ]);
  // The names listed here have to equal those within the keys of `amounts`; both come from
  // `quotes`.
  await data(api.saveBidComparison({ bid_tracker_id, bidders: Object.keys(quotes), amounts: Object.fromEntries(amounts) }));
}
