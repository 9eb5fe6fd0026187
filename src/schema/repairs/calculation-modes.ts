/*
 * Works out how a component's quantity follows from its wall, as a mode and a factor.
 * fillCalculationModes collects the distinct pairs of name and unit that lack a mode, asks
 * calculationMode about each in lower case, and writes the answer to the rows that share the pair.
 * The patterns hold lower-case words, so a caller has to lower the case first.
 */
import type Database from 'better-sqlite3';

type Mode = [mode: string, factor: number];

const FINISHING = /\b(?:tape|tapin|taping|mud|primer|paint|finish|level\s*[1-5])\b/;
const BOTH_SIDES = /(?:both|each|2)\s*side|[×x]\s*2|2-sided/;
const ONE_SIDE = /one\s*side|(?:interior|exterior)\s*only|1-sided/;
const TWO_RUNS = /\b(?:top|bottom|perimeter|both|×\s*2)|sealant/;
const STICK = /track|stick|10['\s′]/;

/**
 * A track made for studs is not a stud: "stud track" in lf gets the length mode, not stud_lf.
 */
const isStud = (name: string) => /\bstud\b/.test(name) && !/\btrack\b/.test(name);

/** Infers from a component's name and unit how its quantity derives from the wall's length and height. */
export function calculationMode(name: string, unit: string): Mode | undefined {
  switch (unit) {
    case 'sqft':
    case 'sf':
      // Finishing work counts for two sides unless its name limits it to one: "paint" gives 2,
      // "paint interior only" gives 1. Other areas keep 1, even "gypsum board both sides".
      return ['area', FINISHING.test(name) && (BOTH_SIDES.test(name) || !ONE_SIDE.test(name)) ? 2 : 1];
    case 'lf':
    case 'lnft':
      return isStud(name) ? ['stud_lf', 1] : ['length', TWO_RUNS.test(name) ? 2 : 1];
    case 'pc':
    case 'ea':
      return isStud(name) ? ['stud_pc', 1] : STICK.test(name) ? ['length_div', 10] : undefined;
  }
}

/** Backfills the mode of components that predate modes. After that, an empty mode is the user's choice. */
export function fillCalculationModes(database: Database.Database): void {
  const kinds = database.prepare(`select distinct name, unit from estimate_components where coalesce(calc_mode, '') = ''`).raw().all() as [
    name: string,
    unit: string | null,
  ][];
  // A unit can be null, which `is` matches and `=` would not.
  const fill = database.prepare(
    `update estimate_components set calc_mode = ?, calc_factor = ? where name is ? and unit is ? and coalesce(calc_mode, '') = ''`,
  );
  let filled = 0;
  for (const [name, unit] of kinds) {
    const mode = calculationMode(name.toLowerCase(), (unit ?? '').toLowerCase());
    if (mode) filled += fill.run(...mode, name, unit).changes;
  }
  if (filled > 0) console.info(`[migrate] back-filled calc_mode on ${filled} legacy drywall components`);
}
