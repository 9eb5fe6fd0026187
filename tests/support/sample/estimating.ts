/*
 * Saves three priced estimates through the api: one for the clinic and two for the school, a
 * tender and its later revision. Small builders turn short argument lists into tuples of a scope
 * and its assemblies, which treeWith joins with the estimate's own fields into a tree. The totals
 * are worked out from that tree and written onto its estimate before it is saved. A quantity of
 * null is how a builder says that a line takes the quantity of its assembly.
 */
import type { Assembly, Component, Estimate, EstimateTree, Trade } from '../../../src/contract/estimate-tree.ts';
import { DEFAULT_PARTITION_COMPONENTS } from '../../../src/data/estimating/default-partition.ts';
import { calcEstimateTotals, scopePrices } from '../../../src/rules/estimating/calculation.ts';
import { data } from '../answer.ts';
import { type ScopeFields, treeWith } from '../estimate.ts';
import type { Sample } from '../sample.ts';

/**
 * Gives an assembly followed by its component lines, the order that the tuple type fixes. The
 * primary quantity is the area of one face less the openings: 640 ft with 22 openings gives 6400 -
 * 462 = 5938 sq ft. The height of 10 and the opening size of 21 stand both in fields and in the
 * formula, and the height in the tag too, so change them together. The spread copies each default
 * component, so setting is_custom leaves the shared list as it was.
 */
const wall = (
  sn: number,
  name: string,
  level: string,
  length_lf: number,
  openings_count: number,
): [Partial<Assembly>, ...Partial<Component>[]] => [
  {
    sn,
    name: `P${sn} — ${name}`,
    tag: `P${sn} @ 10'`,
    level,
    length_lf,
    height_ft: 10,
    openings_count,
    openings_avg_sf: 21,
    primary_qty: length_lf * 10 - openings_count * 21,
    stud_spacing_in_default: 16,
    stud_length_ft: 10,
  },
  ...DEFAULT_PARTITION_COMPONENTS.map(line => ({ ...line, is_custom: 0 })),
];

/**
 * A null quantity sets qty_inherits to 1; a number, 0 included, sets it to 0. The fields in more
 * are spread last, so they can replace the ones before them as well as add new ones.
 */
const line = (
  name: string,
  unit: string,
  qty: number | null,
  labour_rate: number,
  material_rate: number,
  more: Partial<Component> = {},
) => ({
  name,
  unit,
  qty,
  qty_inherits: Number(qty === null),
  labour_rate,
  material_rate,
  is_custom: 0,
  ...more,
});

const scope = (name: string, color: string): Partial<Trade> => ({ name, color });

/** A scope of one assembly, whose lines are all priced by its area. */
const byArea = (
  name: string,
  color: string,
  assembly: string,
  area: number,
  ...rates: [name: string, labour: number, material: number][]
): ScopeFields => [
  scope(name, color),
  [{ name: assembly, primary_qty: area }, ...rates.map(([item, labour, material]) => line(item, 'sqft', null, labour, material))],
];

/**
 * Only the two lines with a null quantity grow with the weeks: for 24 weeks the superintendent
 * comes to 24 × 2850 = 68,400 of labour before any mark-up. The fencing, the lift and the permit
 * fee stay the same however long the job is.
 */
const generalConditions = (weeks: number): ScopeFields => [
  scope('General Conditions', '#475569'),
  [
    { name: 'Site overheads', primary_qty: weeks, primary_unit: 'week' },
    line('Site superintendent', 'week', null, 2850, 0),
    line('Site office, temporary power, heat and clean-up', 'week', null, 1650, 2400),
    line('Temporary fencing, hoarding and dust partitions', 'lf', 420, 4.5, 11.25),
    line('19 ft scissor lift', 'week', 10, 0, 385, { is_equipment: 1 }),
    line('Building permit and inspection fees', 'ls', 1, 0, 18_500, { is_allowance: 1 }),
  ],
];

/**
 * The concrete supply is the one quantity derived here: the area over 65, rounded to whole cubic
 * yards, so 2400 sq ft gives 37 and 15,200 gives 234. The pump stays at 3 hours for any area, and
 * 3 × 210 = 630 lies below its min_charge of 950.
 */
const slab = (name: string, area: number): ScopeFields[1] => [
  { name, tag: 'S-201', primary_qty: area, notes: 'Saw cuts at 15 ft centres; floor flatness FF 35.' },
  line('Granular A, 8 in, compacted', 'sqft', null, 0.65, 1.4, { subcategory: 'Base' }),
  line('Vapour retarder, 15 mil', 'sqft', null, 0.12, 0.34, { subcategory: 'Base', material_wastage_pct: 10 }),
  line('Concrete supply, 32 MPa', 'cy', Math.round(area / 65), 0, 238, {
    subcategory: 'Concrete',
    material_wastage_pct: 5,
    specs: 'CSA A23.1, class C-2',
  }),
  line('Place and power-trowel', 'sqft', null, 2.35, 0, { subcategory: 'Concrete', is_subcontracted: 1 }),
  line('Concrete pump', 'hr', 3, 0, 210, { subcategory: 'Concrete', min_charge: 950 }),
];

/**
 * The clinic and the school share these rates, so a change here moves the estimates of both.
 */
const services = (area: number): ScopeFields[] => [
  byArea(
    'HVAC',
    '#0369a1',
    'Heating and ventilation',
    area,
    ['Rooftop units and controls', 2.1, 9.4],
    ['Ductwork and diffusers', 5.2, 4.6],
  ),
  byArea(
    'Electrical',
    '#ca8a04',
    'Power and lighting',
    area,
    ['Distribution and branch wiring', 5.1, 5.3],
    ['Lighting and fire alarm', 2.9, 4.4],
  ),
];

/**
 * The clinic's proposal asks for the scopes Concrete and Drywall by name, so rename them in both
 * places.
 */
const clinicScopes = (): ScopeFields[] => [
  generalConditions(24),
  [scope('Concrete', '#0e7490'), slab('Slab on grade, imaging suite', 2400)],
  [
    scope('Drywall', '#7c3aed'),
    wall(1, 'Corridor partition, 1 h rated', 'Floor 1', 640, 22),
    wall(2, 'Examination room wall', 'Floor 1', 910, 18),
  ],
  ...services(17_500),
];

/**
 * Only the corridor length differs between the two school estimates. At 1180 ft that wall comes to
 * 11,800 - 34 × 21 = 11,086 sq ft and at 1260 ft to 11,886, so the revision adds 800 sq ft of
 * partition.
 */
const schoolScopes = (corridorFeet: number): ScopeFields[] => [
  generalConditions(44),
  [
    scope('Concrete', '#0e7490'),
    slab('Slab on grade, gymnasium addition', 15_200),
    [
      { name: 'Footings, foundation walls and suspended slab', primary_qty: 760, primary_unit: 'cy' },
      line('Formwork and placing', 'cy', null, 365, 85),
      line('Reinforcing steel', 'cy', null, 70, 135),
      line('Concrete supply, 30 MPa', 'cy', null, 0, 232),
    ],
  ],
  byArea(
    'Structural Steel',
    '#b45309',
    'Frame, joists and deck',
    24_000,
    ['Columns, beams and joists', 4.4, 15.2],
    ['Steel deck', 1.3, 4.1],
  ),
  byArea('Cladding', '#be123c', 'Composite panels', 9800, ['Sub-girts and insulation', 7.5, 9.8], ['Aluminum composite panels', 12, 26]),
  byArea('Roofing', '#15803d', 'Low-slope roof', 15_200, ['Tapered insulation', 1.9, 6.8], ['Two-ply membrane', 4.6, 5.6]),
  byArea('Scaffolding', '#57534e', 'Exterior walls', 9800, ['Erect, rent and dismantle', 2.2, 1.5]),
  [
    scope('Drywall', '#7c3aed'),
    wall(1, 'Corridor partition, 1 h rated', 'Floor 1', corridorFeet, 34),
    wall(2, 'Classroom demising wall', 'Floor 2', 1120, 0),
  ],
  ...services(24_000),
];

export default async function fillEstimates({ api, day, projects }: Sample) {
  async function save(projectId: number, head: Partial<Estimate>, scopes: ScopeFields[]) {
    // Read before the tree is saved, so that this copy still holds the contract value that is put
    // back at the end.
    const project = (await data(api.getProject(projectId)))!;
    const fields = {
      prepared_by: 'Dana Okafor',
      labour_burden_pct: 18,
      sub_profit_pct: 5,
      bond_pct: 1,
      overhead_pct: 6,
      contingency_pct: 3,
      profit_pct: 8,
      ...head,
    };
    const tree: EstimateTree = treeWith(fields, scopes, project, day(-9));
    const totals = calcEstimateTotals(tree);
    // The totals come from the tree as it stands, so its lines must not change between the
    // calculation and the save.
    Object.assign(tree.estimate, { total_amount: totals.summary.finalTotal, scope_totals_json: JSON.stringify(scopePrices(totals)) });
    await data(api.saveEstimateTree(tree));
    // A project's first estimate sets its contract value; the sample projects have their own.
    await data(api.updateProject(projectId, { contract_value: project.contract_value }));
  }
  await save(projects.clinic, { estimate_number: 'EST-2026-011', status: 'Submitted' }, clinicScopes());
  await save(
    projects.school,
    { name: 'Gymnasium addition — tender', estimate_number: 'EST-2026-014', status: 'Submitted', expiry_date: day(4) },
    schoolScopes(1180),
  );
  // Keeps the estimate number of the tender; version and revision_no tell the two apart.
  await save(
    projects.school,
    {
      name: 'Gymnasium addition — post-tender addendum 2',
      estimate_number: 'EST-2026-014',
      version: 'Rev 2',
      revision_no: 2,
      status: 'Approved',
      storeys: 2,
      general_notes: 'Priced from the drawings issued for tender, with addenda 1 and 2.',
      assumptions: 'Work in regular hours.\nPower and water by the owner.',
      exclusions: 'Asbestos abatement.\nWinter heat.',
    },
    schoolScopes(1260),
  );
}
