/** What a company finds in its bid register at the first start. A bid is known as a sample by its name and client. */
export const sampleBids = [
  {
    project_name: 'Lakeview Mixed-Use — Curtain Wall Package',
    client: 'Sample Developer',
    location: 'Toronto, ON',
    project_type: 'Curtain Wall / Glazing',
    addenda_count: 2,
    due_in_days: 8,
    estimated_value: 3_200_000,
    notes: 'Pre-qualification submitted. Awaiting addendum 2.',
  },
  {
    project_name: 'Maple Grove School — Roofing Replacement',
    client: 'Sample School Board',
    location: 'Mississauga, ON',
    project_type: 'Roofing',
    addenda_count: 0,
    due_in_days: 21,
    estimated_value: 540_000,
    notes: 'Site visit completed. Reviewing existing drawings.',
  },
  {
    project_name: 'King & Bathurst Condo — EIFS & Cladding',
    client: 'Sample Condo Builder',
    location: 'Toronto, ON',
    project_type: 'Cladding / Exterior',
    addenda_count: 1,
    due_in_days: 35,
    estimated_value: 1_850_000,
    notes: 'Invited bidder. 40-storey residential tower.',
  },
];
