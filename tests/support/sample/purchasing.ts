/*
 * Fills the buying side of the school project: purchase orders with their receipts and bills,
 * procurement items, requisitions, subcontractors, bonds and a prequalification. The vendors are
 * read once and matched by name, so they must be saved before this runs. Columns such as due and
 * insured are days from today and are taken off each row before it is saved. An order's receipt
 * and bill come right after it, because they need its id.
 */
import type { Saved } from '../../../src/contract/operation.ts';
import { roundCents } from '../../../src/rules/values/money.ts';
import { data } from '../answer.ts';
import { type Sample, textTable } from '../sample.ts';

const orders = `
vendor_name              description                             division  amount    status    due  received
Northline Panel Supply   Aluminum composite panels, north wall   7         84250     issued    -12  84250
Great Lakes Glass        Sealed units for the gym curtain wall   8         126400    issued    -3   60000
Peel Roofing Supply      Two-ply membrane and tapered insulation  7        47820.5   issued    9    0
Ottawa Valley Lumber     Blocking, nailers and sheathing         6         9315.75   approved  16   0
Donlands Sealant Supply  Silicone sealant and backer rod         7         3180      draft     30   0
`;

const items = `
item                         supplier                 quantity  unit  unit_price  status    due
Thermal clips, 4 in          Northline Panel Supply   2400      EA    3.85        Received  -6
Mineral wool, semi-rigid R16  Peel Roofing Supply     9600      SF    2.4         Shipped   -1
Prefinished cap flashing     Northline Panel Supply   620       LF    14.25       Ordered   12
Self-adhered air barrier     Donlands Sealant Supply  48        ROLL  212         Pending   21
`;

/**
 * The wsib and insured columns count the days until each runs out; a negative number, such as -4,
 * is one that has already lapsed.
 */
const subcontractors = `
company_name             trade        contact_name    phone         email                          contract_value  wsib  insured
Bayline Mechanical       HVAC         Priya Raman     905-555-0142  priya@bayline.example          498000          62    160
Escarpment Electric      Electrical   Joanne Sykes    905-555-0177  estimating@escarpment.example  452500          44    95
Tri-City Scaffolding     Scaffolding  Helen Brandt    519-555-0195  dispatch@tricity.example       38900           71    18
Caledon Forming Ltd.     Concrete     Tony Marchetti  905-555-0110  bids@caledonforming.example    842300          -4    210
Ironwood Structural Steel  Structural Steel  Paul Desrosiers  519-555-0128  paul@ironwood.example  588400          57    120
Credit River Roofing     Roofing      Sunil Mehta     905-555-0186  sunil@creditriver.example      271900          80    265
`;

export default async function fillPurchasing({ api, day, projects }: Sample) {
  const project_id = projects.school;
  const vendors = await data(api.getVendors());
  // Gives undefined for a name that no vendor has. Three of the six subcontractors are not among
  // the sample vendors and are saved that way.
  const vendorId = (name: unknown) => vendors.find(vendor => vendor.name === name)?.id;

  type Order = Saved<'purchase_orders'> & { division: number; due: number; received: number };
  for (const [index, { division, due, received, ...order }] of textTable<Order>(orders).entries()) {
    // The zeros before the order number and the division are fixed text, so both keep their width
    // only up to 9. Orders are issued 35 days before they are due, which puts even the one due in
    // 30 days 5 days in the past.
    const { id } = await data(
      api.savePurchaseOrder({
        ...order,
        project_id,
        vendor_id: vendorId(order.vendor_name),
        po_number: `PO-${day(0).slice(0, 4)}-00${index + 1}`,
        division_id: `0${division}`,
        tax_amount: roundCents(order.amount! * 0.13),
        issue_date: day(due - 35),
        delivery_date: day(due),
      }),
    );
    // The received column is an amount of money, and 0 skips the receipt.
    if (received) await data(api.wiring.receivePO(id, { amount: received }));
    // Only an order received in full is billed: 84,250 of 84,250 is, 60,000 of 126,400 is not. The
    // receipt is booked first.
    if (received === order.amount) await data(api.wiring.apFromPO(id));
  }

  for (const { due, ...item } of textTable<Saved<'procurement_items'> & { due: number }>(items)) {
    // Items are ordered 20 days before they are due, so one due in 12 days was ordered 8 days ago.
    // The pending one, due in 21, would be ordered tomorrow and so has no order date. Only a
    // received item has a delivery date.
    const dates = {
      order_date: item.status === 'Pending' ? null : day(due - 20),
      required_date: day(due),
      delivery_date: item.status === 'Received' ? day(due) : null,
    };
    await data(api.saveProcurementItem({ ...item, ...dates, project_id, total: item.quantity! * item.unit_price! }));
  }

  for (const [req_number, status, description, qty, unit, unit_cost] of [
    ['REQ-204117', 'ordered', 'Insulated tarps, 12 × 20', '30', 'ea', '68'],
    ['REQ-318902', 'pending', '5/8 in exterior gypsum sheathing', '140', 'sheet', '41.5'],
  ]) {
    // The items are stored as JSON text, here a list of one line that takes the requisition number
    // as its id. Quantity and cost stay strings.
    const lines = JSON.stringify([{ id: req_number, description, qty, unit, unit_cost, notes: '' }]);
    await data(
      api.saveMaterialRequisition({
        project_id,
        req_number,
        status,
        items: lines,
        requested_by: 'Luc Tremblay',
        date_requested: day(-2),
        date_required: day(5),
      }),
    );
  }

  // The index only serves to give each subcontractor its own clearance and policy numbers.
  for (const [index, { wsib, insured, ...sub }] of textTable<Saved<'subcontractors'> & { wsib: number; insured: number }>(
    subcontractors,
  ).entries()) {
    await data(
      api.saveSubcontractor({
        ...sub,
        project_id,
        vendor_id: vendorId(sub.company_name),
        status: 'Active',
        wsib_number: `${4_820_113 + index * 7_741}`,
        wsib_expiry: day(wsib),
        insurance_company: 'Northern Shield Insurance',
        insurance_policy: `CGL-${70_412 + index * 389}`,
        insurance_expiry: day(insured),
      }),
    );
  }
  // The index sets the premium and the last digit of the policy number: 16,800 and B-44710 for the
  // first bond, 9,600 and B-44711 for the second.
  for (const [index, type] of ['Performance', 'Labour & Material'].entries()) {
    const cover = { coverage_amount: 2_400_000, premium: 16_800 - index * 7_200, expiry_date: day(400) };
    await data(
      api.saveBond({ project_id, provider: 'Dominion Shore Surety', type, policy_number: `B-4471${index}`, status: 'Active', ...cover }),
    );
  }
  await data(
    api.saveSubPrequalification({
      project_id,
      company_name: 'Halton Masonry Ltd.',
      trade_specialty: 'Masonry',
      years_in_business: '14',
      wsib_clearance: 'E200000A4471',
      insurance_amount: '5000000',
      insurance_expiry: day(120),
      safety_program: 1,
      emr_rate: '0.92',
      status: 'needs-info',
      score: 60,
    }),
  );
}
