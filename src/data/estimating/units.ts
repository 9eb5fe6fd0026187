const UNIT_FAMILIES = {
  Area: ['sqft', 'sqm', 'sy'],
  Linear: ['lf', 'lm'],
  Count: ['ea', 'pc', 'set'],
  Volume: ['cy', 'cf', 'cm', 'gal'],
  Weight: ['lb', 'kg', 'ton', 'tonne'],
  Time: ['hr', 'day', 'week', 'month'],
  Lump: ['ls'],
};

/** What the unit choosers of an estimate offer. */
export const ALL_UNITS = Object.values(UNIT_FAMILIES).flat();
