/** Starter rows of the sustainability registers. */

/** Kilograms of CO2-equivalent a unit. */
export const carbonFactors: [name: string, category: string, unit: string, kg_co2e_per_unit: number, source: string][] = [
  ['Ready-mix concrete 25 MPa', 'Concrete', 'm3', 280, 'ICE v3.0'],
  ['Ready-mix concrete 35 MPa', 'Concrete', 'm3', 360, 'ICE v3.0'],
  ['Structural steel (recycled)', 'Steel', 'kg', 0.96, 'WorldSteel'],
  ['Structural steel (virgin)', 'Steel', 'kg', 1.97, 'WorldSteel'],
  ['Reinforcing rebar', 'Steel', 'kg', 1.18, 'ICE v3.0'],
  ['Dimensional lumber (kiln-dried)', 'Wood', 'm3', 230, 'ICE v3.0'],
  ['Engineered wood (CLT)', 'Wood', 'm3', 250, 'EPD'],
  ['Gypsum wallboard', 'Finishes', 'm2', 5.9, 'ICE v3.0'],
  ['Fibreglass batt insulation R-20', 'Insulation', 'm2', 4.8, 'EPD'],
  ['Mineral wool insulation', 'Insulation', 'm2', 11, 'EPD'],
  ['XPS rigid insulation', 'Insulation', 'm2', 22, 'EPD'],
  ['Asphalt shingles', 'Roofing', 'm2', 6.4, 'EPD'],
  ['Standing-seam metal roof', 'Roofing', 'm2', 19, 'EPD'],
  ['Aluminum window unit', 'Glazing', 'm2', 145, 'EPD'],
  ['Triple-pane IGU glass', 'Glazing', 'm2', 56, 'EPD'],
  ['Vinyl flooring', 'Finishes', 'm2', 8.2, 'EPD'],
  ['Ceramic tile', 'Finishes', 'm2', 12, 'EPD'],
  ['Brick (clay)', 'Masonry', 'kg', 0.24, 'ICE v3.0'],
  ['Concrete block (CMU)', 'Masonry', 'unit', 6.5, 'EPD'],
  ['Diesel fuel (site equipment)', 'Energy', 'L', 2.68, 'EPA'],
  ['Electricity (avg Canadian grid)', 'Energy', 'kWh', 0.12, 'NRCan'],
];

/** LEED v4.1, building design and construction. Prerequisites carry no points. */
export const leedCredits: [category: string, credit_code: string, credit_name: string, possible_points: number][] = [
  ['Location & Transportation', 'LT-1', 'LEED for Neighborhood Development Location', 16],
  ['Location & Transportation', 'LT-2', 'Sensitive Land Protection', 1],
  ['Sustainable Sites', 'SS-1', 'Site Assessment', 1],
  ['Sustainable Sites', 'SS-2', 'Site Development — Protect/Restore Habitat', 2],
  ['Water Efficiency', 'WE-P1', 'Outdoor Water Use Reduction (Prereq)', 0],
  ['Water Efficiency', 'WE-1', 'Outdoor Water Use Reduction', 2],
  ['Water Efficiency', 'WE-2', 'Indoor Water Use Reduction', 6],
  ['Energy & Atmosphere', 'EA-P1', 'Fundamental Commissioning (Prereq)', 0],
  ['Energy & Atmosphere', 'EA-1', 'Enhanced Commissioning', 6],
  ['Energy & Atmosphere', 'EA-2', 'Optimize Energy Performance', 18],
  ['Materials & Resources', 'MR-P1', 'Construction Waste Management Planning (Prereq)', 0],
  ['Materials & Resources', 'MR-1', 'Building Life-Cycle Impact Reduction', 5],
  ['Materials & Resources', 'MR-2', 'Building Product Disclosure (EPDs)', 2],
  ['Materials & Resources', 'MR-5', 'Construction & Demolition Waste Management', 2],
  ['Indoor Environmental Quality', 'IEQ-P1', 'Minimum IAQ Performance (Prereq)', 0],
  ['Indoor Environmental Quality', 'IEQ-1', 'Enhanced IAQ Strategies', 2],
  ['Indoor Environmental Quality', 'IEQ-3', 'Low-Emitting Materials', 3],
  ['Innovation', 'IN-1', 'Innovation', 5],
  ['Regional Priority', 'RP-1', 'Regional Priority', 4],
];
