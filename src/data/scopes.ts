/** The named scopes that budget lines, costs and change orders are grouped by, each group in its colour. */
export const SCOPE_GROUPS = [
  {
    label: 'Cladding Systems',
    colour: '#1e3a5f',
    scopes: ['EIFS', 'Parging', 'Stucco', 'Stone Veneer', 'Aluminum Plate', 'ACM (Aluminum Composite)', 'Metal Siding', 'Fiber Cement'],
  },
  {
    label: 'Sealants & Weatherproofing',
    colour: '#b45309',
    scopes: ['Sealants & Caulking', 'Waterproofing / Dampproofing', 'Window Capping & Trim'],
  },
  { label: 'Insulation', colour: '#0891b2', scopes: ['Spray Foam Insulation'] },
  { label: 'Interior Systems', colour: '#7c3aed', scopes: ['Drywall', 'Acoustic Ceiling / T-bar'] },
  { label: 'Structural & Concrete', colour: '#475569', scopes: ['Concrete Work', 'Rebar / Reinforcing'] },
  { label: 'Finishes', colour: '#059669', scopes: ['Painting & Coating'] },
  { label: 'General', colour: '#94a3b8', scopes: ['General Conditions', 'Miscellaneous'] },
];
