import { afterEach, beforeEach, expect, test } from 'vitest';
import { defaultWastePct } from '../../src/data/estimating/template-rate-fill.ts';
import { prepareSchema } from '../../src/schema/prepare.ts';
import { closeDatabase, database, openDatabase, row, rows, run, value } from '../../src/service/core/database.ts';
import { upsert } from '../../src/service/core/writer.ts';
import { seedCompany } from '../../src/service/seeds/company.ts';
import { setSetting } from '../../src/service/settings/store.ts';

beforeEach(() => {
  openDatabase(':memory:');
  prepareSchema(database());
});
afterEach(closeDatabase);

const count = (from: string) => value<number>(`select count(*) from ${from}`);
const templateVersion = (version: string) => setSetting('trade_templates_seed_version', version);

/** A template that somebody saved, with an assembly and these lines. */
function saveTemplate(trade: string, name: string, ...lines: string[]): number {
  const { id } = upsert('trade_templates', { trade_name: trade, template_name: name });
  const assembly = upsert('template_assemblies', { template_id: id, name: 'Own wall' });
  for (const line of lines)
    upsert('template_components', { template_id: id, assembly_id: assembly.id, name: line, default_labour_rate: 77 });
  return id;
}
const linesOf = (template: number) => rows('select name from template_components where template_id = ?', template).map(line => line.name);

/** By group, a line a row, columns parted by spaces. */
const table = (text: string) =>
  text
    .trim()
    .split('\n')
    .map(line => line.split(/ {2,}/));
const asTable = (sql: string) => rows(sql).map(found => Object.values(found).map(String));

// Control totals: a lost or mistyped line shows in its group. Whoever corrects a price corrects the total with it.
const TEMPLATES = `
Abatement / Hazmat           1   1   5      8.50    5482.70   10
Acoustic Ceiling             1   1   6      4.45       4.85   28
Civil / Site                 7  14  60   3158.83   18929.29  158
Cladding                     8  14  87   1471.40    1817.10  520
Cleaning                     1   1   4      0.80     650.12    0
Concrete                     8   9  53    517.40    4609.37  169
Demolition                   2   2   9     14.90     886.05    0
Doors / Frames / Hardware    3   3  12   2889.50   10833.50   10
Drywall                      5   9  47     78.25     872.25  304
Electrical                   4   9  32  16904.50   37660.95   31
Elevators                    1   1   3    400.00    3400.00    0
Fencing                      1   2   6    497.00    1038.50   21
Finish Carpentry / Millwork  3   3  16   1122.60    3999.30   30
Fire Alarm & Low Voltage     2   2  11   3460.50   11547.80    8
Fire Protection              1   1   6   2846.80   10279.30    8
Firestopping / Fireproofing  2   2   7    578.15    1437.70   25
Flooring                     6   6  30     57.30      71.55  194
Formwork                     5   5  23     40.50      21.60   79
General Conditions           2   9  44  81243.00  161062.00    5
Glazing                      3   3  17    879.30    2974.25   91
Insulation                   5   5  16    555.00     362.45   63
Landscaping                  4   5  26   2429.20    5003.08  136
Masonry                      3   3  18     78.20      96.40   98
Mechanical                   4   9  27  36015.00   43910.40   51
Misc. Metals                 2   2   9   3116.00   10518.75    5
Miscellaneous                1   1   3      0.00       0.00    0
Painting                     5   9  30    351.38    2630.11  120
Plumbing                     4   8  27   4790.20    7817.05   51
Rebar                        5   5  26   4498.10   17632.45   48
Residential Renovation       3   3  24  15085.70   17420.15   75
Road Works / Paving          2   2  11    176.80     386.50   41
Roofing                      5   5  49    345.83   15800.35  183
Scaffolding / Hoisting       1   1   5      1.20    3650.35    0
Sealants                     3   3  15     24.85      19.90  140
Siding & Eavestrough         2   2   7     29.70      28.30   47
Site Utilities               2   2  12  12585.00   31175.00   19
Solar PV                     1   1   5   2710.00    9220.00    5
Specialties                  2   2   9    539.00    2132.00    5
Structural Steel             2   2  11   2628.80   12381.55   26
Waterproofing                1   1   6      6.40       6.60   41
Wood Framing                 2   4  18     66.00    2119.65  119
`;
const LIBRARY = `
Ceilings             4      8.30      23.70
Civil               19   4159.12    6835.68
Cladding            19    125.70     219.40
Concrete            11    588.00    1838.40
Demolition           8     32.80     653.95
Doors               11   3715.00   17230.00
Drywall             11     15.80       9.15
Earthworks          12    392.50     170.30
Electrical          27  11718.70   38582.30
Elevators            7  54850.00  405300.00
Equipment           15      0.00   10909.40
Fire Protection     12   3766.50    7286.70
Flooring            17     63.50      85.60
Formwork             4     29.00       7.80
Framing             16     55.85      99.15
General Conditions  16  10444.70    9148.20
HVAC                18  21504.80  121108.40
Insulation          11      7.80      16.30
Masonry             12    147.60     154.05
Millwork            12    358.00    1003.60
Painting            11     14.55      12.09
Plumbing            17   2365.00    4848.40
Rebar                6      6.30       6.35
Roofing             17   1746.20    4241.90
Specialties         14   3684.00   12268.00
Structural Steel    12   1263.85     470.45
Waterproofing       10     25.20      33.70
Windows & Glazing   10    105.80     362.70
`;

test('a new company has every trade template and library rate', () => {
  seedCompany();
  // Trade, templates, assemblies, lines, labour, material, wastage.
  expect(
    asTable(`
      select trade_name, count(distinct t.id), count(distinct c.assembly_id), count(*), printf('%.2f', sum(default_labour_rate)),
        printf('%.2f', sum(default_material_rate)), printf('%.0f', sum(material_wastage_pct))
      from trade_templates t join template_components c on c.template_id = t.id group by trade_name order by trade_name`),
  ).toEqual(table(TEMPLATES));
  // Category, rates, labour, material.
  expect(
    asTable(`
      select category, count(*), printf('%.2f', sum(default_labour_rate)), printf('%.2f', sum(default_material_rate))
      from component_library group by category order by category`),
  ).toEqual(table(LIBRARY));
  expect([count('trade_templates'), count('template_assemblies'), count('template_components'), count('component_library')]).toEqual([
    125, 172, 832, 359,
  ]);
});

test('lines are written with what their remarks, the rate fill and the usual wastage give them', () => {
  seedCompany();
  const line = (template: string, name: string) =>
    row(
      'select c.* from template_components c join trade_templates t on t.id = template_id where template_name = ? and c.name = ?',
      template,
      name,
    );
  const rates = (labour: number, material: number, waste = 0) => ({
    default_labour_rate: labour,
    default_material_rate: material,
    default_wastage_pct: waste,
    material_wastage_pct: waste,
  });
  const cases: [template: string, line: string, written: object][] = [
    [
      'Interior Drywall Partition',
      'Metal Stud (92mm @ 16″ oc)',
      { ...rates(1.8, 1.2, 5), calc_mode: 'stud_lf', stud_spacing_in: 16, calc_factor: 1 },
    ],
    [
      'Interior Drywall Partition',
      'Top Track (92mm, 10′ stick)',
      { calc_mode: 'length_div', calc_factor: 10, unit: 'pc', subcategory: 'Framing' },
    ],
    ['EIFS Wall — Standard', 'Drip Edge', { pcs_length: 10, default_wastage_pct: 5, qty_inherits: 0 }],
    ['Excavation — Mass Cut', 'Operator', { ...rates(95, 0), tax_applicable: 0 }],
    [
      'GC — Standard Site',
      'Temporary Facilities',
      { ...rates(0, 950), description: 'Site trailer + portable toilets, per month', is_equipment: 0 },
    ],
    ['GC — Major Project', 'Tower Crane (rental)', { ...rates(14000, 32000), is_equipment: 1, tax_applicable: 0 }],
    ['Painting — Residential Interior', 'Drop Sheets / Masking', { ...rates(250, 180), is_equipment: 1 }],
    ['Elevator — Allowance', 'Elevator (2–4 stops) — supply & install', { ...rates(0, 0), is_allowance: 1 }],
    ['Structural Steel Frame', 'Shop Primer', { ...rates(120, 90, 10), qty_inherits: 1 }],
  ];
  for (const [template, name, written] of cases) expect(line(template, name), `${template}: ${name}`).toMatchObject(written);
});

test.each([
  ['Rebar', 'ton', 3],
  ['Shop Primer', 'ton', 10],
  ['Granular Bedding', 'CY', 10],
  ['Caulk / Patch', 'sqft', 0],
  ['Window', 'ea', 0],
])('of %s in %s, %i %% is usually wasted', (name, unit, percent) => {
  expect(defaultWastePct(name, unit)).toBe(percent);
});

test('a reseed replaces its own templates and keeps what users saved and priced', () => {
  seedCompany();
  const own = saveTemplate('Concrete', 'Slab on Grade — Standard', 'Own slab');
  run("update trade_templates set template_name = 'old' where template_name = 'T-Bar Ceiling — Standard'");
  run(
    "update component_library set name = 'bulk excavation', category = 'EARTHWORKS', scope = '', default_labour_rate = 77 where name = 'Bulk Excavation'",
  );
  run("update component_library set scope = 'Own' where name = 'Rock Excavation (blasting)'");
  run("delete from component_library where name = 'Rebar 10M'");

  seedCompany();
  expect([count('trade_templates'), count('component_library')]).toEqual([126, 358]);

  templateVersion('16');
  setSetting('component_library_seed_version', '2');
  seedCompany();
  expect([count('trade_templates'), count('component_library')]).toEqual([126, 359]);
  expect(count("trade_templates where template_name = 'old'")).toBe(0);
  expect(linesOf(own)).toEqual(['Own slab']);
  expect(row("select default_labour_rate, scope from component_library where name = 'bulk excavation'")).toEqual({
    default_labour_rate: 77,
    scope: 'Civil',
  });
  expect(value("select scope from component_library where name = 'Rock Excavation (blasting)'")).toBe('Own');
  expect([
    value("select value from app_settings where key = 'trade_templates_seed_version'"),
    value("select value from app_settings where key = 'component_library_seed_version'"),
  ]).toEqual(['17', '3']);
});

test('removes only the built-in templates of the first releases', () => {
  const [unmarked, own] = [saveTemplate('Concrete', 'Slab on Grade — Standard', 'Old'), saveTemplate('Concrete', 'Own slab', 'Own')];
  templateVersion('2');
  seedCompany();
  expect([linesOf(unmarked), linesOf(own), count('trade_templates')]).toEqual([[], ['Own'], 126]);
});

test.each([
  ['10', 11],
  ['12', 1],
  ['', 1],
])('a saved drywall template without tracks, last seeded by version "%s", then has %i lines', (version, lines) => {
  const plain = saveTemplate('Drywall', 'Own partition', 'Board');
  const adapted = saveTemplate('Drywall', 'Own tracks', 'Top TRACK');
  templateVersion(version);
  seedCompany();
  expect([linesOf(plain).length, linesOf(adapted)]).toEqual([lines, ['Top TRACK']]);
});

/** Makes the database refuse a line of this name. */
const refuse = (line: string) =>
  run(`create trigger refusal before insert on template_components when new.name = '${line}' begin select raise(abort, 'refused'); end`);

test('an interrupted reseed leaves the old set intact', () => {
  seedCompany();
  const before = rows('select id, template_name from trade_templates');
  templateVersion('16');
  refuse('Granular Bedding');
  expect(seedCompany).toThrow('refused');
  expect(rows('select id, template_name from trade_templates')).toEqual(before);
  expect(value("select value from app_settings where key = 'trade_templates_seed_version'")).toBe('16');
});

test('a fault in an extra template neither stops the start nor leaves half a template', () => {
  refuse('Brick Ties');
  seedCompany();
  expect([count('trade_templates'), count("template_components where name = 'Clay Brick'"), count('component_library')]).toEqual([
    81, 0, 359,
  ]);
});

test('a company without projects gets samples, never the same vendors twice, and keeps its settings', () => {
  setSetting('province', 'BC');
  seedCompany();
  run('delete from projects');
  run("delete from vendors where name like 'R%'");
  seedCompany();
  seedCompany();
  expect([count('projects where is_demo = 1 and client = client_name'), count('vendors where is_demo = 1'), count('tax_configs')]).toEqual([
    2, 7, 13,
  ]);
  expect(value("select value from app_settings where key = 'province'")).toBe('BC');
  expect(
    rows(`select budget, (select sum(revised_budget) from masterformat_budget where project_id = p.id) as lines,
      (select julianday(max(end_date)) - julianday(min(start_date)) from schedule_tasks where project_id = p.id) as days from projects p`),
  ).toEqual([
    { budget: 450000, lines: 450000, days: 115 },
    { budget: 1800000, lines: 1800000, days: 269 },
  ]);
  expect(row("select phone, rating, cor_certified, gst_number from vendors where city = 'Hamilton'")).toEqual({
    ...{ phone: '905-555-0500', rating: 4, cor_certified: 1, gst_number: '567890123RT0001' },
  });
});
