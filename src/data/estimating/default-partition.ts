type Line = [
  name: string,
  unit: string,
  labourRate: number,
  materialRate: number,
  labourWastage: number,
  materialWastage: number,
  mode: string,
  factor: number,
];

const LINES: Line[] = [
  ['Drywall 5/8" Type X (side A \u2014 outside)', 'sqft', 0.9, 0.85, 5, 7, 'area', 1],
  ["Top Track (92mm, 10' stick)", 'pc', 1.5, 2.4, 0, 5, 'length_div', 10],
  ["Bottom Track (92mm, 10' stick)", 'pc', 1.5, 2.4, 0, 5, 'length_div', 10],
  ['Metal Stud (3-5/8" (92mm))', 'lf', 1.8, 1.2, 0, 5, 'stud_lf', 1],
  ['Insulation (R-12 Batt)', 'sqft', 0.4, 0.85, 0, 10, 'area', 1],
  ['Vapour Barrier (6 mil poly)', 'sqft', 0.2, 0.15, 0, 8, 'area', 1],
  ['Drywall 5/8" Type X (side B \u2014 inside)', 'sqft', 0.9, 0.85, 5, 7, 'area', 1],
  ['Taping & Mudding (Level 4, both sides)', 'sqft', 0.85, 0.2, 0, 12, 'area', 2],
  ['Corner Bead', 'lf', 0.6, 0.45, 0, 8, 'length', 1],
  ['Primer (both sides)', 'sqft', 0.3, 0.2, 0, 5, 'area', 2],
  ['Acoustic Sealant (top + bot perimeter)', 'lf', 0.3, 0.2, 0, 8, 'length', 2],
];

/** The lines of the interior partition that a drywall scope starts each new wall with. */
export const DEFAULT_PARTITION_COMPONENTS = LINES.map(
  ([name, unit, labour_rate, material_rate, labour_wastage_pct, material_wastage_pct, calc_mode, calc_factor]) => ({
    name,
    unit,
    labour_rate,
    material_rate,
    labour_wastage_pct,
    material_wastage_pct,
    calc_mode,
    calc_factor,
    qty: 0,
    // Without a spacing, an inheriting stud line would buy the wall's square feet as linear feet.
    qty_inherits: calc_mode === 'stud_lf' ? 0 : 1,
  }),
);
