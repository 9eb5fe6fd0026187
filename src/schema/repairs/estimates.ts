import type Database from 'better-sqlite3';

export const numberFirstRevisions = `
  update estimates set revision_no = 1, version = 'Rev 1' where coalesce(revision_no, 0) = 0 and coalesce(version, '') = ''`;

/** Every new trade was once stored as drywall; the others go back to being told by their name. */
export const untickOtherTrades = `
  update estimate_trades set is_drywall = null
  where is_drywall = 1 and name not like 'new trade%' and name not like 'wall%' and ${[
    'drywall',
    'gyp',
    'partition',
    'demising',
    'fram',
    'stud',
    'gwb',
    'wallboard',
    'sheetrock',
    'shaft',
  ]
    .map(word => `name not like '%${word}%'`)
    .join(' and ')}`;

/** The wall sets the spacing of its studs; a row's own spacing wins, so rows seeded with one never followed the wall. */
export const studsFollowTheWall = `
  update estimate_components set stud_spacing_in = null where calc_mode in ('stud_lf', 'stud_pc') and stud_spacing_in is not null`;

export const correctStudName = `
  update estimate_components set name = 'Metal Stud (92mm)' where name like 'Metal Stud (92mm @%'`;

/** A drywall assembly is one list in the order of its layers, without headings between them. The plus keeps SQLite from looking up every wall first. */
export const flattenWallTemplates = `
  update template_components set subcategory = ''
  where subcategory in ('Outside Face', 'Inside Face', 'Exterior Face', 'Interior Face', 'Framing', 'Cavity', 'Finishing', 'Perimeter')`;

export const flattenWalls = `
  update estimate_components set subcategory = ''
  where subcategory in ('Outside Face', 'Framing', 'Cavity', 'Inside Face', 'Finishing', 'Perimeter') and +assembly_id in (
    select a.id from estimate_assemblies a join estimate_trades t on t.id = a.trade_id
    where t.is_drywall = 1 or t.name like '%drywall%' or t.name like '%framing%' or t.name like '%partition%'
  )`;

/** Copies of copies point at the assembly that the first of them was made from. */
export function joinAssemblyFamilies(database: Database.Database): void {
  const copies = database
    .prepare(`select id, base_assembly_id from estimate_assemblies where base_assembly_id is not null`)
    .raw()
    .all() as [id: number, base: number][];
  const baseOf = new Map(copies);
  const join = database.prepare('update estimate_assemblies set base_assembly_id = ? where id = ?');
  for (const [id, base] of copies) {
    const passed = new Set([id]);
    let root = base;
    while (baseOf.has(root) && !passed.has(root)) {
      passed.add(root);
      root = baseOf.get(root)!;
    }
    // A chain that runs in a circle has no root and stays as it is.
    if (root !== base && !passed.has(root)) join.run(root, id);
  }
}
