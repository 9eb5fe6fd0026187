export const DEFAULT_WSIB_AUTHORITY = 'WSIB ON';
export const WSIB_RATES_EFFECTIVE = '2026-01-01';

/** Illustrative class averages for Ontario, in percent of payroll. Every company sets its own from its assessment letter. */
export const WSIB_CLASS_RATES: [tradePattern: string, classCode: string, ratePct: number, note: string][] = [
  ['concrete|forming|rebar|reinforc', 'G-742', 6.2, 'Concrete & rebar'],
  ['masonry|brick|block', 'G-741', 7.5, 'Masonry'],
  ['roofing|membrane|shingl', 'G-732', 9.8, 'Roofing'],
  ['structural\\s*steel|miscellaneous\\s*metal', 'G-735', 5.4, 'Structural steel'],
  ['drywall|gyp|partition|demising|framing', 'G-737', 3.1, 'Drywall / interior framing'],
  ['paint|coating', 'G-738', 3.4, 'Painting'],
  ['flooring|tile|carpet', 'G-739', 3.2, 'Flooring'],
  ['electric', 'G-723', 2.4, 'Electrical'],
  ['plumb|mechanical|HVAC', 'G-724', 2.8, 'Plumbing / HVAC'],
  ['glaz|glass|curtainwall|window', 'G-734', 4.6, 'Glazing'],
  ['demolition|abate|hazmat', 'G-731', 8.2, 'Demolition / abatement'],
  ['excavat|earthwork|site\\s*work', 'G-707', 5.8, 'Excavation / sitework'],
  ['landscap|hardscap', 'G-711', 4.2, 'Landscape'],
  ['insulat', 'G-733', 4.4, 'Insulation'],
  ['EIFS|cladd|metal\\s*panel|ACM', 'G-734', 5.2, 'EIFS / cladding'],
  ['mill\\s*work|carpentry|finish', 'G-736', 3.8, 'Millwork / finish carpentry'],
];
