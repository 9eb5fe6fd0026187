import type Database from 'better-sqlite3';

export const numberFirstRevisions = `
  update estimates set revision_no = 1, version = 'Rev 1' where coalesce(revision_no, 0) = 0 and coalesce(version, '') = ''`;

/** Older versions flagged every new trade as drywall. Clear the flag on the others, so that their name decides again. */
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

/** A row's own stud spacing overrides the wall's, so rows that were seeded with one ignored the wall's setting. */
export const studsFollowTheWall = `
  update estimate_components set stud_spacing_in = null where calc_mode in ('stud_lf', 'stud_pc') and stud_spacing_in is not null`;

export const correctStudName = `
  update estimate_components set name = 'Metal Stud (92mm)' where name like 'Metal Stud (92mm @%'`;

/**
 * A drywall assembly is a flat list in layer order, without headings. The unary plus stops SQLite from choosing an index that visits
 * every wall.
 */
export const flattenWallTemplates = `
  update template_components set subcategory = ''
  where subcategory in ('Outside Face', 'Inside Face', 'Exterior Face', 'Interior Face', 'Framing', 'Cavity', 'Finishing', 'Perimeter')`;

export const flattenWalls = `
  update estimate_components set subcategory = ''
  where subcategory in ('Outside Face', 'Framing', 'Cavity', 'Inside Face', 'Finishing', 'Perimeter') and +assembly_id in (
    select a.id from estimate_assemblies a join estimate_trades t on t.id = a.trade_id
    where t.is_drywall = 1 or t.name like '%drywall%' or t.name like '%framing%' or t.name like '%partition%'
  )`;

/** Points copies of copies at the original assembly. */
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
    // A cycle has no root and is left unchanged.
    if (root !== base && !passed.has(root)) join.run(root, id);
  }
}
