/*
 * Fills the school project with sample billing records through the app's own API. The text tables
 * are parsed into rows, and the work of the progress claims already in the project is split over
 * the schedule lines by weight, so billed columns and claims come from the same totals. The
 * finished rows are saved as the schedule and then stored again as a snapshot on the latest claim.
 * Bills, a payment, holdback releases, a lien and a waiver follow, dated relative to today through
 * `day`.
 */
import type { Saved } from '../../../src/contract/operation.ts';
import { claimWork } from '../../../src/rules/billing/claim-amounts.ts';
import { withPctComplete } from '../../../src/rules/billing/sov-lines.ts';
import { share, sumMoney } from '../../../src/rules/values/money.ts';
import { data } from '../answer.ts';
import { type Sample, textTable } from '../sample.ts';

/** `before` and `now` are each line's weight in the earlier claims and in the latest. */
const schedule = `
division_id  scope                 description                                       scheduled_value  before  now
01           General Requirements  Supervision, hoarding and temporary services      420000           240     40
03           Concrete              Footings, foundation walls and slab on grade      760000           745     5
05           Structural Steel      Frame, joists and roof deck                       690000           650     25
07           Roofing               Two-ply modified bitumen roofing and flashings    385000           215     70
08           Glazing               Curtain wall, windows and entrance doors          540000           185     105
09           Drywall               Partitions, ceilings and finishes                 615000           90      55
23           Mechanical            Plumbing, rooftop units and ductwork              830000           265     75
26           Electrical            Distribution, lighting and fire alarm             610000           185     55
`;

/**
 * `amount` is before tax, and `age` is the number of days since the bill was issued.
 */
const bills = `
vendor_name               invoice_number  category     scope       amount  status    age
Tri-City Scaffolding      TC-20817        Equipment    Masonry     18450   pending   3
Ottawa Valley Lumber      OVL-558201      Material     Carpentry   7312.4  pending   9
Donlands Sealant Supply   DS-9034         Material     Sealants    2890    disputed  74
`;

/**
 * The project must already hold at least two progress claims, listed oldest first. The last one
 * counts as current and the one before it receives the payment; the `!` marks check nothing at run
 * time.
 */
export default async function fillBilling({ api, day, projects }: Sample) {
  const project_id = projects.school;
  const claims = await data(api.getProgressClaims(project_id));
  const latest = claims.at(-1)!;
  const lines = textTable<Saved<'schedule_of_values'> & { before: number; now: number }>(schedule);
  // The weights count only in proportion: they add up to 2575, so Concrete with 745 takes about
  // 29% of the work in the earlier claims.
  const previous = share(
    sumMoney(claims.slice(0, -1).map(claimWork)),
    lines.map(line => line.before),
  );
  const current = share(
    claimWork(latest),
    lines.map(line => line.now),
  );
  // Both shares are matched to lines by index, so the table order must not change in between. The
  // weights are dropped here to keep them out of the saved rows, and division 1 becomes "01"
  // again.
  const rows: Saved<'schedule_of_values'>[] = lines.map(({ before: _before, now: _now, ...line }, index) =>
    withPctComplete({
      ...line,
      division_id: String(line.division_id).padStart(2, '0'),
      prev_billed: previous[index],
      this_period: current[index],
    }),
  );
  // Lines already in the schedule go after the new ones, so the save and the snapshot below carry
  // both.
  rows.push(...(await data(api.getSOV(project_id))));
  await data(api.saveSOV({ project_id, rows }));
  for (const { id } of claims) await data(api.saveProgressClaim({ id, project_id, payment_terms: 'Net 30' }));
  await data(api.saveProgressClaim({ id: latest.id, project_id, sov_snapshot_json: JSON.stringify(rows) }));
  await data(api.savePayment({ project_id, claim_id: claims.at(-2)!.id, amount: 250_000, payment_date: day(-6), reference: 'EFT 448120' }));

  for (const { age, ...bill } of textTable<Saved<'invoices'> & { age: number; amount: number }>(bills)) {
    // Tax is 13%: 18450 gives 2398.50 and a total of 20848.50. Bills fall due 28 days after issue,
    // so the one aged 74 days is 46 days overdue.
    const tax_amount = sumMoney([bill.amount * 0.13]);
    const dates = { invoice_date: day(-age), due_date: day(28 - age) };
    await data(api.saveInvoice({ ...bill, ...dates, project_id, tax_amount, total: sumMoney([bill.amount, tax_amount]) }));
  }

  await data(
    api.saveProgressClaimDoc({
      project_id,
      claim_number: 1,
      claim_date: day(-4),
      period_ending: day(-5),
      contract_type: 'time-material',
      labour_hours: 64,
      labour_rate: 88,
      tm_materials: 2140,
      status: 'submitted',
      notes: 'Emergency repair of the existing gymnasium roof, as instructed on site.',
    }),
  );
  // The tax is 13% of the amount, typed in by hand, so the two figures must change together.
  await data(
    api.saveHoldbackRelease({
      project_id,
      release_date: day(-18),
      amount: 76_000,
      tax_amount: 9880,
      basis: 'Agreement',
      statutory_declaration: 1,
      invoice_status: 'issued',
      notes: 'Concrete subcontract certified complete',
    }),
  );
  await data(
    api.saveLienHoldbackRelease({
      project_id,
      claim_reference: 'Structural steel, claims 2 to 5',
      holdback_amount: 65_000,
      substantial_performance_date: day(-20),
      lien_expiry_date: day(40),
    }),
  );
  await data(
    api.saveLien({
      project_id,
      claimant: 'Credit Valley Excavating Ltd.',
      amount: 38_420.5,
      registry_number: 'PR-4418027',
      date_filed: day(-52),
      expiry_date: day(38),
      status: 'discharged',
      property_address: '2450 Maple Grove Drive, Mississauga',
    }),
  );
  // The waiver follows the latest claim's number, period and net amount. The amount is saved as
  // text, so 1234.5 becomes "$1,234.50"; a claim without a net amount would throw here.
  await data(
    api.saveLienWaiver({
      project_id,
      payer_name: 'Maple Grove School Board',
      invoice_number: `Claim ${latest.claim_number}`,
      through_date: latest.period_end,
      waiver_amount: `$${latest.net_amount!.toLocaleString('en-CA', { minimumFractionDigits: 2 })}`,
    }),
  );
}
