/** The job that an empty database can start with: an office fit-out with one drywall bid. */

const CLIENT = 'Northgate Harbour Real Estate Inc.';

/**
 * Both client and client_name are read from the same constant, so renaming the client there
 * changes the two together. The trade_type text is typed out separately from SAMPLE_TRADE.name and
 * has to be edited along with it if the two are to stay the same.
 */
export const SAMPLE_PROJECT = {
  name: 'Maple Point Tower Office TI (Sample)',
  project_code: 'PROJ-2026-001-SAMPLE',
  client: CLIENT,
  client_name: CLIENT,
  client_address: '410 Lakeview Quay, Toronto, ON M5J 2L9',
  address: 'Suite 600, 88 Maple Point Street, Toronto, ON',
  province: 'ON',
  location: 'Toronto, ON',
  trade_type: 'Drywall & Interior Framing',
  contract_value: 85_000,
  status: 'active',
  currency: 'CAD',
  notes: 'SAMPLE PROJECT — Auto-generated to demonstrate the app. Safe to delete.',
  is_demo: 1,
};

/** A draft, so that comparable bids leave it out. Its total is stored when the editor first saves it. */
export const SAMPLE_ESTIMATE = {
  name: 'Maple Point Tower TI — Drywall Bid (Sample)',
  estimate_number: 'EST-2026-001-SAMPLE',
  status: 'Draft',
  prepared_by: 'Sample Estimator',
  province: 'ON',
  overhead_pct: 12,
  profit_pct: 10,
  contingency_pct: 5,
  labour_burden_pct: 20,
  sub_profit_pct: 5,
  bond_pct: 1,
};

export const SAMPLE_TRADE = { name: 'Drywall & Interior Framing', color: '#7c3aed', is_drywall: 1 };

/**
 * Fields are matched by position, and the labels are only documentation. Labour comes before
 * material in both the rate pair and the wastage pair; since all four are plain numbers, swapping
 * two of them still passes the type checker and just gives a wrong price.
 */
type Line = [
  name: string,
  unit: string,
  subcategory: string,
  labourRate: number,
  materialRate: number,
  mode: string,
  factor: number,
  labourWastage: number,
  materialWastage: number,
];

/**
 * Turns each tuple into a named row. Only a row in stud_pc mode gets a stud spacing, 16; the
 * others get null. The first stud row of P1 becomes labour_rate 8.5, material_rate 12.5,
 * calc_factor 1, wastage 0 and 5, spacing 16. Every row starts with qty 0 and qty_inherits 1, so
 * no quantity is written here.
 */
const lines = (...rows: Line[]) =>
  rows.map(([name, unit, subcategory, labour_rate, material_rate, calc_mode, calc_factor, labour_wastage_pct, material_wastage_pct]) => ({
    name,
    unit,
    subcategory,
    labour_rate,
    material_rate,
    calc_mode,
    calc_factor,
    labour_wastage_pct,
    material_wastage_pct,
    stud_spacing_in: calc_mode === 'stud_pc' ? 16 : null,
    qty: 0,
    qty_inherits: 1,
  }));

/**
 * The factor of a board row counts its layers over the wall: 2 for one sheet on both sides, 4 for
 * two plies on both sides. The tag repeats the height as text, so 9 feet stands in both places and
 * 12" goes with height_ft 1; change them together.
 */
export const SAMPLE_WALLS = [
  {
    name: 'P1 — Interior Partition (1-hr rated)',
    tag: 'P1 @ 9\'-0"',
    length_lf: 124,
    height_ft: 9,
    level: 'Floor 6 — North Corridor',
    lines: lines(
      ['Gypsum Board 5/8" Type X (both sides)', 'sqft', 'Boards', 0.85, 1.2, 'area', 2, 5, 7],
      ['Metal Stud 3-5/8" 25ga', 'pc', 'Framing', 8.5, 12.5, 'stud_pc', 1, 0, 5],
      ['Metal Track 3-5/8" 25ga', 'pc', 'Framing', 3.5, 10, 'length_div', 10, 0, 5],
      ['Mineral Wool Insulation R-12', 'sqft', 'Insulation', 0.4, 1.1, 'area', 1, 0, 10],
      ['Acoustic Sealant (top + bot)', 'lf', 'Sealants', 0.5, 0.8, 'length', 2, 0, 8],
      ['Tape + Mud — Level 4 finish (2 sides)', 'sqft', 'Finishing', 1.2, 0.55, 'area', 2, 0, 12],
    ),
  },
  {
    name: 'P2 — Demising Wall (STC 50)',
    tag: 'P2 @ 9\'-0"',
    length_lf: 86,
    height_ft: 9,
    level: 'Floor 6 — Tenant Demise',
    lines: lines(
      ['Gypsum Board 5/8" Type X (2-ply both sides)', 'sqft', 'Boards', 1.4, 2.2, 'area', 4, 5, 7],
      ['Metal Stud 6" 20ga', 'pc', 'Framing', 11.5, 18.5, 'stud_pc', 1, 0, 5],
      ['Metal Track 6" 20ga', 'pc', 'Framing', 4.5, 15, 'length_div', 10, 0, 5],
      ['QuietStone Acoustic Batt (cavity full)', 'sqft', 'Insulation', 0.5, 1.45, 'area', 1, 0, 10],
      ['Acoustic Sealant (perimeter, 4 beads)', 'lf', 'Sealants', 0.5, 0.8, 'length', 4, 0, 8],
      ['Tape + Mud — Level 5 finish (2 sides)', 'sqft', 'Finishing', 1.8, 0.7, 'area', 2, 0, 12],
    ),
  },
  {
    name: 'Bulkhead — Mechanical Ceiling (open office)',
    tag: 'BH @ 12"',
    length_lf: 62,
    height_ft: 1,
    level: 'Floor 6 — Open Plan',
    lines: lines(
      ['Gypsum Board 1/2" Reg', 'sqft', 'Boards', 0.95, 0.95, 'area', 1, 5, 7],
      ['Suspended Furring (HG-channel)', 'lf', 'Framing', 4.5, 3.2, 'length', 2, 0, 5],
      ['L-Trim + Reveal', 'lf', 'Trim', 1.2, 1.4, 'length', 2, 0, 8],
      ['Tape + Mud — Level 4 finish', 'sqft', 'Finishing', 1.2, 0.55, 'area', 1, 0, 12],
    ),
  },
];
