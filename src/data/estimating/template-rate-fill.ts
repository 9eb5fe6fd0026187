/*
 * Supplies prices and wastage for template lines that come without their own. The price text is
 * parsed once, when the module loads, into a map keyed by template heading and line name, so a
 * lookup needs both strings exactly as they are written in the text. Wastage takes a separate path
 * that never touches the map: it is worked out on each call from the unit and from words found in
 * the name. The word lists are checked in a fixed order, and the first rule that applies decides
 * the percentage.
 */
import { readComponent, readPriceLists, type TemplateComponent } from './notation.ts';

/**
 * A line name may recur under several headings with different prices: Material Hoist costs 6500 on
 * the standard site and 9500 on the major project. Within one heading a name must be unique,
 * because a later line with the same key would replace the earlier one in the map. Editing a
 * heading or a name changes its key, so the template that refers to it has to change too.
 */
const rates = `
GC — Standard Site
  Mobilization / Demobilization  ls      2500.00   1500.00
  Site Hoarding & Protection     ls      3500.00   4500.00
  Temporary Facilities           month         0    950.00  note "Site trailer + portable toilets, per month"
  Waste Bin / Removal            ls            0   6500.00  note "≈ 10 × 40 yd bin swaps"
  Building Permits               ls            0         0  allowance, note "Allowance — enter the permit fee from the municipality fee schedule"
  Shop Drawings                  ls      3500.00         0
  As-Built Drawings              ls      2500.00         0
  WSIB / Safety Plan             ls      4000.00   1500.00
  Insurance                      ls            0   8500.00  note "CGL / builder's risk — confirm with broker"
  Bonds (PB / LB)                ls            0         0  note "Leave $0 if priced via Performance Bond % in the Final Bid Summary"
  Frame Scaffold                 month         0   2800.00  equipment
  Boom / Scissor Lift            month         0   3200.00  equipment
  Material Hoist                 month         0   6500.00  equipment
  Project Closeout               ls      4500.00    500.00

GC — Major Project
  Mobilization / Demobilization  ls     12000.00   8000.00
  Tower Crane (rental)           month  14000.00  32000.00  equipment, note "Rental + operator, per month"
  Material Hoist                 month         0   9500.00  equipment
  Building Permits               ls            0         0  allowance, note "Allowance — enter the permit fee from the municipality fee schedule"
  Performance Bond               ls            0         0  note "Leave $0 if priced via Performance Bond % in the Final Bid Summary"
  Labour & Material Bond         ls            0         0  note "Leave $0 if priced via Performance Bond % in the Final Bid Summary"
  Wrap-up Liability Insurance    ls            0  65000.00  note "Confirm with broker (≈ 0.4–0.6 % of contract)"
  WSIB / Safety Program          ls     18000.00   6000.00
  Project Closeout               ls     15000.00   2500.00

Civil — Concrete Foundations & Flat Work
  Concrete Pump                  day           0   1650.00  equipment
  Formwork System (rental)       month         0   4500.00  equipment

Civil — Site Grading & Drainage
  Line Painting                  ls      1200.00    600.00
  Excavator (day rate)           day           0   1850.00  equipment, note "Incl. operator"
  Grader                         day           0   2100.00  equipment, note "Incl. operator"
  Compactor / Roller             day           0    950.00  equipment, note "Incl. operator"
  Dump Trucks                    day           0   1100.00  equipment, note "Tri-axle incl. driver"

Drywall — Light Gauge Framing & Boarding
  Drywall Lift / Jack            day           0     65.00  equipment
  Small Tools                    ls            0    750.00  equipment

Electrical — Commercial / ICI
  Main Service Entry             ls      9500.00  18500.00
  Distribution Panel (MDP)       ea      2800.00   8500.00
  Sub-Panel                      ea       950.00   1650.00
  Lighting Controls              ea       180.00    260.00
  Electrical Tools               ls            0   1500.00  equipment
  Lift / Access Equipment        month         0   2800.00  equipment

Electrical — Residential / Light Commercial
  Structured Wiring Panel        ls       450.00    650.00
  Security Rough-in              ea        85.00     45.00

Power Rough-in
  Panel Tie-in                   ls       850.00    350.00

HVAC Rough-in
  Equipment Connections          ls      2400.00    900.00

Mechanical — Commercial HVAC
  AHU / RTU (allowance)          ea            0         0  allowance, note "Allowance — enter the supplier / mechanical sub quote"
  VAV Box                        ea       650.00   1450.00
  Pump / Heat Exchanger          ea      2200.00   7500.00
  DDC Controls                   ls     18000.00  22000.00
  Test & Balance (TAB)           ls      8500.00         0
  Rigging / Crane for RTU        ls            0   4500.00  equipment

Mechanical — Residential HVAC
  Refrigerant Lines              ls       650.00    450.00
  Kitchen Hood / Makeup Air      ls       850.00   1400.00

Allowance — Standard
  Cash Allowance                 ls            0         0  allowance, note "Per CCDC 2 GC 4.1 — enter the amount stated in the bid documents"
  Contingency (separate)         ls            0         0  allowance, note "Leave $0 if using the Contingency % in the Final Bid Summary"
  Owner-Directed Change          ls            0         0  allowance, note "Allowance — enter the amount stated in the bid documents"

Painting — Commercial Interior
  Sprayer (airless)              day           0    125.00  equipment
  Scaffolding (interior)         month         0   1800.00  equipment

Painting — Residential Interior
  Sprayer / Roller               ls            0    350.00  equipment
  Drop Sheets / Masking          ls       250.00    180.00

Plumbing — Commercial / ICI
  Grease Trap                    ea      1800.00   4200.00
  Plumbing Tools & Equip         ls            0   1500.00  equipment
`;

/** What lines of the templates cost that are written without a rate, by template and line: `GC — Standard Site|Insurance`. */
export const FILL: ReadonlyMap<string, TemplateComponent> = new Map(
  readPriceLists(rates).flatMap(({ heading, lines }) => lines.map(line => [`${heading[0]}|${line.name}`, readComponent(line)])),
);

/** Assemblies whose every line is equipment. */
export const EQUIPMENT_ASSEMBLIES: ReadonlySet<string> = new Set(['Equipment', 'Access Equipment']);

/**
 * Splits at commas and drops the white space around them, line breaks included, so a list may wrap
 * over several lines while an entry such as "backer rod" keeps its inner space. Avoid a doubled or
 * trailing comma: it yields an empty entry, which every name contains, and the substring test
 * would then match everything.
 */
const words = (text: string) => text.trim().split(/\s*,\s*/);

/**
 * Units are compared whole, unlike the word lists below, so "ea", "ls", "day" and "month" are not
 * bulk and get no wastage. Entries must be lower case, because the unit is lowercased before the
 * comparison.
 */
const BULK_UNIT = words('sqft, sqm, sy, lf, lm, cy, cf, m3, ton, tonne, lb, kg, gal, pc, sheet, bag');

/** Work and services, of which nothing is left over. Found anywhere in a name. */
const NO_WASTE = words(`
  haul, disposal, dump, fee, test, inspect, scaffold, prep, clean, wash, excavat, grind, polish, shoring, rental, tooling, texture, masking,
  install, erect, strip, saw-cut, sawcut, weld, patch, placement, pump, engineer, drawing, permit, survey, electrical rough,
  supply & install, galvaniz, cabinet, countertop, chamber, shelving, cable tray, final clean, window cleaning
`);

/**
 * Entries are lower-case fragments, so "paint" also finds "Painting". Keep them specific: a bare
 * "stain" in place of "stain guard" would catch every stainless item as well.
 */
const WET_GOODS = words(`
  adhesive, mortar, thinset, grout, sealant, caulk, primer, paint, coat, densifier, mud, skim, backer rod, tape, stain guard, silicone,
  fire-stop, firestop
`);

/** The default wastage percent of a material, for lines without their own. */
export function defaultWastePct(name: string, unit: string | undefined): number {
  // A missing unit becomes an empty string, which is not a bulk unit, so the result is 0. Case is
  // ignored, but surrounding spaces are not removed.
  const measure = (unit ?? '').toLowerCase();
  // The parameter hides the module's own words function inside this arrow. Only the name is
  // lowercased here, so a capital letter in a list entry would keep it from ever matching.
  const holds = (words: string[]) => words.some(word => name.toLowerCase().includes(word));
  // This test has to come first, since a name can hold words from both lists: "Paint Prep" in sqft
  // contains "paint" and "prep" and must give 0, not 10. For the same reason "Concrete Placing
  // (pump)" in cy gives 0 although its unit is a volume.
  if (!BULK_UNIT.includes(measure) || holds(NO_WASTE)) return 0;
  // Volume units get 10 whatever the name says, so a readymix supply line in cy needs no entry in
  // the wet goods list. A wet product sold by weight also stops here: primer in kg gives 10 and
  // never reaches the 3 for weights.
  if (holds(WET_GOODS) || ['cy', 'cf', 'm3'].includes(measure)) return 10;
  // What remains is dry goods: 3 percent by weight, 5 for the other bulk units. "Rebar 15M" gives
  // 5 in lf and 3 in tonne.
  return ['ton', 'tonne', 'lb', 'kg'].includes(measure) ? 3 : 5;
}
