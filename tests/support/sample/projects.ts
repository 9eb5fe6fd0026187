/*
 * Creates the projects from a text table and gives each its claims and bills straight away, then
 * adds the records that are written out singly, such as change orders, permits and bonds. Those
 * later parts name their projects by variables, which are filled from the list of ids once all
 * projects exist. Amounts of claims and bills follow from contract value and progress, and dates
 * from day offsets, so a change to a table row carries through to them. The ids are returned for
 * the fillers that run afterwards.
 */
import type { Id } from '../../../src/contract/operation.ts';
import { gstHstRate, splitApInvoice } from '../../../src/rules/law/tax.ts';
import { roundMoney, share } from '../../../src/rules/values/money.ts';
import type { Row } from '../../../src/schema/tables.ts';
import { data } from '../answer.ts';
import { type Sample, textTable } from '../sample.ts';

/**
 * A contractor in the middle of the season: twelve projects with claims, bills, changes, questions and deadlines that
 * fit each other, all dated from today. For pictures and for trying things out by hand.
 */

/** Days from today until the start and the end. */
const projects = `
name                                     client_name                     location         province  status     health     contract_value  progress  start  end   colour_code  type
Maple Grove School — East Addition       Maple Grove School Board        Mississauga, ON  ON        Active     on-track   4850000         62        -214   95    #3b82f6      Institutional
Riverside Medical Clinic Fit-Out         Riverside Health Partners       Hamilton, ON     ON        Active     at-risk    1275000         81        -160   11    #0ea5e9      Commercial
Dundas Street Condominiums — Cladding    Northgate Developments          Toronto, ON      ON        Active     critical   6420000         88        -330   -6    #ef4444      Cladding
Harbour Logistics Depot — Roofing        Harbour Logistics Inc.          Vancouver, BC    BC        Active     on-track   890000          35        -48    62    #10b981      Roofing
Lakeview Arena Refrigeration Room        City of Lakeview                Barrie, ON       ON        Active     on-track   2130000         18        -40    170   #6366f1      Institutional
Bibliothèque Saint-Laurent — Façade      Ville de Saint-Laurent          Montréal, QC     QC        Active     on-track   3360000         54        -150   120   #8b5cf6      Cladding
Westbrook Water Plant Control Building   Region of Westbrook             Kingston, ON     ON        Active     at-risk    5150000         41        -190   210   #f59e0b      Industrial
Cedar Heights Townhomes, Phase 2         Cedar Heights LP                Calgary, AB      AB        Planning   on-track   7900000         0         0      420   #14b8a6      Residential
Old Mill Office Lobby                    Old Mill Properties             Guelph, ON       ON        Planning   on-track   415000          0         4      75    #a855f7      Commercial
Birchmount Warehouse Seismic Upgrade     Birchmount Storage              Burnaby, BC      BC        On Hold    on-track   1640000         22        -120   140   #64748b      Industrial
St. Clair Pharmacy Storefront            St. Clair Pharmacy              Toronto, ON      ON        Completed  on-track   238000          100       -200   -58   #84cc16      Commercial
Granite Ridge Lodge Kitchen              Granite Ridge Hospitality       Huntsville, ON   ON        Archived   on-track   512000          100       -480   -260  #94a3b8      Commercial
`;

/**
 * The due date is a number of days from today, so 0 is a bid due today and -2 one that is two days
 * late.
 */
const bids = `
project_name                             client                          location         bid_due_date  status     estimated_value  project_type
Erin Mills Fire Hall No. 4               City of Mississauga             Mississauga, ON  0             Active     3900000          Institutional
Portland Street Lofts — Masonry Repair   Portland Street Condo Corp.     Toronto, ON      3             Active     640000           Restoration
Queensway Dental Centre                  Queensway Dental Group          Etobicoke, ON    6             Active     1180000          Commercial
Niagara Transit Garage Doors             Niagara Transit                 St. Catharines   -2            Active     275000           Industrial
Humber College Lab Renewal               Humber College                  Toronto, ON      16            Active     2450000          Institutional
Collingwood Marina Clubhouse             Georgian Marine Ltd.            Collingwood, ON  29            Active     1720000          Commercial
Old Mill Office Lobby                    Old Mill Properties             Guelph, ON       -32           Won        415000           Commercial
Bayfield Community Centre Roof           Municipality of Bluewater       Bayfield, ON     -20           Submitted  530000           Roofing
Kipling Station Entrance                 Metro Transit                   Toronto, ON      -45           Lost       4100000          Transit
Eglinton Office Recladding               Eglinton Towers Inc.            Toronto, ON      -70           Lost       5600000          Cladding / Exterior
`;

/**
 * The insured column counts the days until the insurance ends, and 0 means that there is no date,
 * not that it ends today. Purchase orders and subcontractors find their vendor by these names, so
 * a name changed here must change there too.
 */
const vendors = `
name                      type           trades                           contact_name     title             phone         email                          city         rating  cor_certified  insured
Bayline Mechanical        Subcontractor  HVAC, Plumbing                   Priya Raman      Project Manager   905-555-0142  priya@bayline.example          Burlington   4       1              160
Donlands Sealant Supply   Supplier       Sealants, Waterproofing          Marco Ferri      Account Manager   416-555-0118  orders@donlands.example        Toronto      5       0              0
Escarpment Electric       Subcontractor  Electrical, Fire Alarm           Joanne Sykes     Estimator         905-555-0177  estimating@escarpment.example  Hamilton     4       1              95
Great Lakes Glass         Manufacturer   Curtain Wall, Glazing            Owen Tran        Sales Rep         519-555-0160  otran@greatlakes.example       Windsor      3       0              240
Northline Panel Supply    Supplier       Cladding Panels, Flashing        Dana Whitcombe   Inside Sales      416-555-0109  dana@northline.example         Vaughan      5       0              0
Ottawa Valley Lumber      Distributor    Lumber, Sheathing                Luc Beaudry      Branch Manager    613-555-0133  lbeaudry@ovl.example           Ottawa       4       0              0
Peel Roofing Supply       Supplier       Roofing Membrane, Insulation     Amrit Gill       Account Manager   905-555-0121  agill@peelroofing.example      Brampton     3       0              0
Tri-City Scaffolding      Subcontractor  Scaffolding                      Helen Brandt     Dispatcher        519-555-0195  dispatch@tricity.example       Kitchener    4       1              18
`;

/**
 * Bills take these in turn. They carry the name alone and no vendor id, since they are saved
 * before the vendors are.
 */
const suppliers = ['Northline Panel Supply', 'Escarpment Electric', 'Bayline Mechanical', 'Donlands Sealant Supply', 'Peel Roofing Supply'];

/**
 * A table row together with the id that the project gets when it is created. The start and end are
 * day offsets here, and become dates only when they are saved.
 */
interface Planned extends Partial<Row<'projects'>> {
  id: Id;
  name: string;
  province: string;
  contract_value: number;
  progress: number;
  start: number;
  end: number;
}

/**
 * The nested addClaims and addCosts are function declarations, so the first loop can call them
 * although they stand below it. The order of the steps matters: the variables that name the
 * projects get their ids only after that loop, and everything further down uses them.
 */
export async function fillProjects({ api, day }: Omit<Sample, 'projects'>): Promise<Sample['projects']> {
  let jobNumber = 100;
  // Goes through the table backwards, so that the first row is created last and has the highest
  // id. Sorting by falling id further down then gives the order of the table again.
  for (const { start, end, ...project } of textTable<Planned>(projects).reverse()) {
    // Two digits of the year of the start, then a number that is raised before use: the last row,
    // created first, ends in 101 and the first row in 112.
    const project_code = `${day(start).slice(2, 4)}-${++jobNumber}`;
    const created = await api.createProject({
      ...project,
      project_code,
      trade_type: project.type,
      client: project.client_name,
      start_date: day(start),
      end_date: day(end),
    });
    if (!created.success) throw new Error(created.error);
    // The offsets were taken off the row because the project is saved with dates; claims and costs
    // count in days, so they are put back here together with the new id.
    const site = { ...project, start, end, id: created.data.id };
    await addClaims(site);
    await addCosts(site);
  }
  const listed = await api.getProjects();
  if (!listed.success) throw new Error(listed.error);
  // Names the ids by position, highest first, which is the order of the table; the last row gets
  // no name. A row that is added, removed or moved shifts the names after it, so change this list
  // along with the table.
  const [school, clinic, condos, depot, arena, library, plant, townhomes, lobby, warehouse, pharmacy] = listed.data
    .sort((a, b) => b.id - a.id)
    .map(project => project.id) as Id[];

  /** One claim a month for the work done since the start; the last ones are still unpaid. */
  async function addClaims({ id, province, contract_value, progress, start, end }: Planned) {
    // A job that is still running is counted up to today, one that has ended up to its end.
    const until = Math.min(end, 0);
    // Whole months of 30 days: the school started 214 days ago and has seven claims. A job without
    // progress has none, and one with progress has at least one, so that its work is claimed
    // somewhere.
    const count = progress === 0 ? 0 : Math.max(1, Math.floor((until - start) / 30));
    // A job starts slowly, and no two months are alike.
    const weights = Array.from({ length: count }, (_, month) => 40 + 12 * Math.min(month, 3) + ((month * 7 + id) % 11));
    // The amount divided is the work done so far, for the school 62% of 4,850,000 = 3,007,000. The
    // weights climb from 40 in the first month to 76 from the fourth on, plus 0 to 10 that depends
    // on the month and the project id, so the same ids give the same amounts again.
    for (const [month, work] of share((contract_value * progress) / 100, weights).entries()) {
      const number = month + 1;
      // A claim goes out the day after its period ends: the first one covers the first 30 days of
      // the job and is sent on day 30.
      const sent = start + number * 30;
      const holdback_amount = roundMoney(work * 0.1);
      // Tax is charged on the work less the holdback. At a rate of 13%, work of 100,000 has 10,000
      // held back and 90,000 × 0.13 = 11,700 of tax, which makes the gross 111,700 and the net
      // 101,700. Gross less holdback is thus the net.
      const tax_amount = roundMoney((work - holdback_amount) * gstHstRate(province));
      // Claims sent more than 34 days ago are paid, but on projects whose id divides by three only
      // those sent more than 62 days ago, so these clients pay later. Payment comes 27 days after
      // sending, so a paid date is at least 8 days in the past. Of the unpaid claims, the last is
      // a draft if it is sent within the last two days, and the others are approved.
      const paid = sent < (id % 3 === 0 ? -62 : -34);
      await data(
        api.saveProgressClaim({
          project_id: id,
          claim_number: number,
          period_start: day(sent - 30),
          period_end: day(sent - 1),
          invoice_date: day(sent),
          submitted_date: day(sent),
          status: paid ? 'paid' : number === count && sent > -3 ? 'draft' : 'approved',
          paid_date: paid ? day(sent + 27) : undefined,
          due_date: day(sent + 28),
          gross_amount: roundMoney(work + tax_amount),
          tax_amount,
          holdback_amount,
          net_amount: roundMoney(work - holdback_amount + tax_amount),
        }),
      );
    }
  }

  /** Every other week a bill, which is also a cost; the newest wait to be paid. */
  async function addCosts({ id, name, province, contract_value, progress, start, end }: Planned) {
    // Counts fortnights the way the claims count months, with at least two bills for a job that
    // has progress: 214 days give the school 15.
    const count = progress === 0 ? 0 : Math.max(2, Math.floor((Math.min(end, 0) - start) / 14));
    for (let number = 1; number <= count; number++) {
      const dated = start + number * 14;
      // An even part of the work done, times a factor from 0.7 to 0.9 in steps of 0.05. Before tax
      // the bills of a project therefore stay between 70% and 90% of its work, which leaves a
      // margin below the claims.
      const net = ((contract_value * progress) / 100 / count) * (0.7 + ((number * id) % 5) / 20);
      const { cost, itc, total } = splitApInvoice(roundMoney(net), province, false);
      const vendor = suppliers[(number + id) % suppliers.length]!;
      // Spread into both the invoice and the cost entry, so that the two agree on number, amount
      // and tax. The project id moves the invoice number by 40, so the numbers of two projects
      // stay apart while neither has more than 40 bills; the longest job here has 23.
      const bill = {
        project_id: id,
        invoice_number: `${vendor.slice(0, 2).toUpperCase()}-${1000 + id * 40 + number}`,
        amount: cost,
        tax_amount: itc,
      };
      // Counting starts at 1, so the first bill is labour and every fourth one material.
      const category = ['material', 'labour', 'subcontract', 'equipment'][number % 4]!;
      // Bills fall due after 30 days and are paid once they are older than that. The exception is
      // the third from last on a running job whose id leaves 1 when divided by four: it stays open
      // even when it is past due, so that an overdue bill can show up.
      const paid = dated < -30 && !(end > 0 && id % 4 === 1 && number === count - 2);
      await data(
        api.saveInvoice({
          ...bill,
          total,
          vendor_name: vendor,
          description: `Work and supplies for ${name}`,
          invoice_date: day(dated),
          due_date: day(dated + 30),
          status: paid ? 'paid' : 'approved',
        }),
      );
      await data(
        api.addCostEntry({
          ...bill,
          vendor,
          category,
          entry_date: day(dated),
          status: paid ? 'paid' : 'approved',
        }),
      );
    }
  }

  for (const { bid_due_date, ...bid } of textTable<Row<'bid_tracker'>>(bids)) {
    // The one Won row has the same name as the lobby project. A second Won row would be tied to
    // the lobby as well.
    const project_id = bid.status === 'Won' ? lobby : null;
    // The row type holds this column as a date in text, while the table has an offset, hence the
    // Number before day().
    await data(api.saveBidTracker({ ...bid, project_id, bid_due_date: day(Number(bid_due_date)) }));
  }

  for (const [project_id, co_number, status, co_value, approved, description] of [
    [school, 'CO-004', 'approved', 48_250, -3, 'Sprinkler heads relocated for the new ceiling'],
    [school, 'CO-005', 'pending', 12_400, 0, 'Door hardware upgraded to barrier-free operators'],
    [condos, 'CO-011', 'approved', 96_800, -2, 'Additional flashing at the podium terrace'],
    [plant, 'CO-002', 'submitted', 31_700, 0, 'Deeper footing at the north-east corner'],
    [clinic, 'CO-003', 'draft', 7_950, 0, 'Extra power for the imaging room'],
  ] as const) {
    // The offset counts only for approved orders; the 0 on the others is a filler and does not
    // mean today.
    const approved_date = status === 'approved' ? day(approved) : undefined;
    await data(
      api.saveChangeOrder({
        project_id,
        co_number,
        status,
        co_value,
        total: co_value,
        approved_date,
        description,
      }),
    );
  }
  // The position sets the number and the dates. The first is RFI-014, submitted 9 days ago and due
  // 2 days ago; the last is RFI-019, submitted 4 days ago and due in 3. Moving a line therefore
  // changes which questions are late.
  for (const [index, [project_id, subject, status]] of (
    [
      [school, 'Slab edge detail at gridline F', 'Open'],
      [school, 'Colour of the stair guards', 'Answered'],
      [condos, 'Fire stopping behind the panels of level 12', 'Submitted'],
      [library, 'Anchor spacing at the reading room', 'In Review'],
      [plant, 'Cable tray clashes with the exhaust duct', 'Open'],
      [arena, 'Floor drain capacity', 'Closed'],
    ] as const
  ).entries()) {
    await data(
      api.saveRFI({
        project_id,
        subject,
        status,
        priority: 'Medium',
        rfi_number: `RFI-0${14 + index}`,
        submitted_date: day(index - 9),
        due_date: day(index - 2),
      }),
    );
  }

  await data(
    api.saveLien({
      project_id: condos,
      claimant: 'Tri-City Scaffolding',
      amount: 64_300,
      date_filed: day(-41),
      expiry_date: day(12),
    }),
  );
  await data(
    api.saveLienHoldbackRelease({
      project_id: clinic,
      claim_reference: 'Claims 1 to 3',
      holdback_amount: 58_900,
      lien_expiry_date: day(-4),
    }),
  );
  // The third value is the days until expiry, and the issue date lies 365 days before that: a
  // permit with 9 days left was issued 356 days ago.
  for (const [project_id, type, expires, permit_number, authority, fee] of [
    [depot, 'Building', 9, 'BP-2026-0418', 'City of Vancouver', 4120],
    [arena, 'Demolition', 33, 'DM-1182', 'City of Barrie', 850],
    [school, 'Building', 190, 'BP 26-003177', 'City of Mississauga', 18_640],
    [school, 'Electrical', 140, 'ESA-771204', 'Electrical Safety Authority', 1275.5],
    [school, 'Plumbing', 190, 'PL 26-001902', 'City of Mississauga', 940],
  ] as const) {
    await data(
      api.savePermit({
        project_id,
        type,
        permit_number,
        authority,
        fee,
        status: 'Active',
        issued_date: day(expires - 365),
        expiry_date: day(expires),
      }),
    );
  }
  await data(
    api.saveBond({
      project_id: plant,
      type: 'Performance Bond',
      provider: 'Dominion Surety',
      expiry_date: day(24),
    }),
  );
  await data(
    api.saveBond({
      project_id: library,
      type: 'General Liability',
      provider: 'Laurier Assurance',
      expiry_date: day(220),
    }),
  );
  // The insured column is taken off because the vendor is saved with a date instead; a 0 leaves
  // that date undefined.
  for (const { insured, ...vendor } of textTable<Partial<Row<'vendors'>> & { insured: number }>(vendors)) {
    await data(api.saveVendor({ ...vendor, province: 'ON', insurance_expiry: insured ? day(insured) : undefined }));
  }
  // The age is in days before today. The condos, at 51, are the only ones here whose last
  // reconciliation is more than a month old.
  for (const [project_id, age] of [
    [school, 12],
    [clinic, 20],
    [condos, 51],
    [depot, 8],
    [library, 15],
    [plant, 26],
  ] as const) {
    await data(
      api.saveBankRec({
        project_id,
        statement_date: day(-age),
        statement_balance: 0,
        status: 'completed',
      }),
    );
  }
  // The proposals read these settings back, and the school's contract takes its contractor name
  // from them.
  await api.saveSettings({ company_name: 'Harbourline Builders Ltd.', company_city: 'Toronto', company_province: 'ON' });
  return { school, clinic, condos, depot, arena, library, plant, townhomes, lobby, warehouse, pharmacy } as Sample['projects'];
}
