/** The MasterFormat divisions that budgets, costs, change orders and orders are coded to. */
export const MASTERFORMAT_DIVISIONS = [
  { id: '01', name: 'General Requirements' },
  { id: '02', name: 'Existing Conditions' },
  { id: '03', name: 'Concrete' },
  { id: '04', name: 'Masonry' },
  { id: '05', name: 'Metals' },
  { id: '06', name: 'Wood, Plastics & Composites' },
  { id: '07', name: 'Thermal & Moisture Protection' },
  { id: '08', name: 'Openings' },
  { id: '09', name: 'Finishes' },
  { id: '10', name: 'Specialties' },
  { id: '11', name: 'Equipment' },
  { id: '12', name: 'Furnishings' },
  { id: '13', name: 'Special Construction' },
  { id: '14', name: 'Conveying Equipment' },
  { id: '21', name: 'Fire Suppression' },
  { id: '22', name: 'Plumbing' },
  { id: '23', name: 'HVAC' },
  { id: '25', name: 'Integrated Automation' },
  { id: '26', name: 'Electrical' },
  { id: '27', name: 'Communications' },
  { id: '28', name: 'Electronic Safety & Security' },
  { id: '31', name: 'Earthwork' },
  { id: '32', name: 'Exterior Improvements' },
  { id: '33', name: 'Utilities' },
  { id: '40', name: 'Process Integration' },
  { id: '41', name: 'Material Processing Equipment' },
];

export interface TradeType {
  name: string;
  divisions: string[];
  /** Default compensation premium: percent of payroll, and the board's rate group. */
  compensation?: { rate: number; rateGroup: string; description: string };
  /** Default labour rates in dollars an hour. */
  labour?: { union: number; nonUnion: number };
}

/** What a project's contractor can be. A type without rates of its own takes those of "Other". */
export const TRADES: TradeType[] = [
  {
    name: 'Electrical',
    divisions: ['01', '26', '27', '28'],
    compensation: { rate: 1.76, rateGroup: '755', description: 'Electrical contractors' },
    labour: { union: 88, nonUnion: 62 },
  },
  {
    name: 'Mechanical / HVAC',
    divisions: ['01', '22', '23', '25'],
    compensation: { rate: 1.88, rateGroup: '756', description: 'Mechanical contractors' },
    labour: { union: 85, nonUnion: 60 },
  },
  {
    name: 'Plumbing',
    divisions: ['01', '22', '33'],
    compensation: { rate: 1.88, rateGroup: '756', description: 'Plumbing contractors' },
    labour: { union: 85, nonUnion: 60 },
  },
  {
    name: 'Fire Protection',
    divisions: ['01', '21'],
    compensation: { rate: 1.64, rateGroup: '757', description: 'Fire protection contractors' },
    labour: { union: 78, nonUnion: 55 },
  },
  {
    name: 'Roofing',
    divisions: ['01', '07'],
    compensation: { rate: 4.12, rateGroup: '782', description: 'Roofing contractors (elevated risk)' },
    labour: { union: 72, nonUnion: 50 },
  },
  {
    name: 'Cladding / Exterior',
    divisions: ['01', '04', '05', '06', '07', '08'],
    compensation: { rate: 2.45, rateGroup: '784', description: 'Cladding & exterior contractors' },
    labour: { union: 75, nonUnion: 52 },
  },
  {
    name: 'Curtain Wall / Glazing',
    divisions: ['01', '05', '07', '08'],
    compensation: { rate: 1.98, rateGroup: '785', description: 'Glazing & curtain wall contractors' },
    labour: { union: 80, nonUnion: 56 },
  },
  {
    name: 'Concrete / Forming',
    divisions: ['01', '03'],
    compensation: { rate: 2.89, rateGroup: '760', description: 'Concrete forming contractors' },
    labour: { union: 82, nonUnion: 58 },
  },
  {
    name: 'Masonry',
    divisions: ['01', '03', '04'],
    compensation: { rate: 2.67, rateGroup: '761', description: 'Masonry contractors' },
    labour: { union: 78, nonUnion: 54 },
  },
  {
    name: 'Drywall / Framing',
    divisions: ['01', '06', '09'],
    compensation: { rate: 2.12, rateGroup: '778', description: 'Drywall & framing contractors' },
    labour: { union: 70, nonUnion: 48 },
  },
  {
    name: 'Painting',
    divisions: ['01', '09'],
    compensation: { rate: 1.54, rateGroup: '779', description: 'Painting contractors' },
    labour: { union: 65, nonUnion: 45 },
  },
  {
    name: 'Flooring / Tile',
    divisions: ['01', '09'],
    compensation: { rate: 1.12, rateGroup: '780', description: 'Flooring contractors' },
    labour: { union: 62, nonUnion: 42 },
  },
  {
    name: 'Steel / Structural',
    divisions: ['01', '05'],
    compensation: { rate: 3.21, rateGroup: '762', description: 'Structural steel contractors' },
    labour: { union: 90, nonUnion: 65 },
  },
  {
    name: 'Demolition',
    divisions: ['01', '02'],
    compensation: { rate: 5.43, rateGroup: '763', description: 'Demolition contractors (highest risk)' },
    labour: { union: 75, nonUnion: 52 },
  },
  {
    name: 'Earthwork / Civil',
    divisions: ['01', '31', '32', '33'],
    compensation: { rate: 3.65, rateGroup: '764', description: 'Earthwork & civil contractors' },
    labour: { union: 80, nonUnion: 58 },
  },
  {
    name: 'Site Utilities',
    divisions: ['01', '31', '33'],
  },
  {
    name: 'Paving / Road Works',
    divisions: ['01', '31', '32'],
  },
  {
    name: 'Landscaping',
    divisions: ['01', '31', '32'],
  },
  {
    name: 'Wood Framing / Residential',
    divisions: ['01', '06', '07', '08'],
  },
  {
    name: 'Residential Renovation',
    divisions: ['01', '02', '06', '07', '08', '09', '22', '26'],
  },
  {
    name: 'Carpentry / Millwork',
    divisions: ['01', '06', '12'],
  },
  {
    name: 'Doors / Hardware',
    divisions: ['01', '08'],
  },
  {
    name: 'Insulation / Waterproofing',
    divisions: ['01', '07'],
  },
  {
    name: 'Specialties',
    divisions: ['01', '10'],
  },
  {
    name: 'Elevators',
    divisions: ['01', '14'],
  },
  {
    name: 'Low Voltage / Fire Alarm',
    divisions: ['01', '27', '28'],
  },
  {
    name: 'General Contracting',
    divisions: [
      '01',
      '02',
      '03',
      '04',
      '05',
      '06',
      '07',
      '08',
      '09',
      '10',
      '11',
      '12',
      '13',
      '14',
      '21',
      '22',
      '23',
      '25',
      '26',
      '27',
      '28',
      '31',
      '32',
      '33',
    ],
    compensation: { rate: 2.65, rateGroup: '761', description: 'General contractors' },
    labour: { union: 82, nonUnion: 58 },
  },
  {
    name: 'Other',
    divisions: ['01'],
    compensation: { rate: 2, rateGroup: '---', description: 'Other trades (estimate)' },
    labour: { union: 72, nonUnion: 50 },
  },
];
