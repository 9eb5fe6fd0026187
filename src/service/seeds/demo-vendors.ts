const vendors = `
name                              type           trades                  contact_name    email                             phone         city         province  cor_certified  rating  gst_number       payment_terms
Northline Panel Supply            Supplier       Cladding,ACM Panels     Dana Whitfield  dana@northlinepanel.example       416-555-0100  Mississauga  ON        1              5       123456789RT0001  Net 30
Rideau Valley Glazing             Subcontractor  Glazing,Curtain Wall    Marc Lalonde    marc@rideauglazing.example        613-555-0200  Ottawa       ON        1              4       234567890RT0001  Net 30
Donlands Sealant Supply           Supplier       Sealants,Waterproofing  Priya Nair      priya@donlandssealant.example     905-555-0300  Toronto      ON        0              4       345678901RT0001  Net 45
Outaouais Scaffold & Access       Subcontractor  Scaffolding,Access      Luc Gagnon      luc@outaouaisscaffold.example     613-555-0400  Gatineau     QC        1              5       456789012RT0001  Net 30
Escarpment Electric               Subcontractor  Electrical              Tom Beckett     tom@escarpmentelectric.example    905-555-0500  Hamilton     ON        1              4       567890123RT0001  Net 30
Peel Roofing & Insulation Supply  Supplier       Roofing,Insulation      Amrit Sandhu    amrit@peelroofing.example         905-555-0600  Brampton     ON        0              4       678901234RT0001  Net 30
Pacific Crest Curtain Wall        Subcontractor  Curtain Wall,Glazing    Grace Liu       grace@pacificcrestwall.example    604-555-0700  Vancouver    BC        1              5       789012345RT0001  Net 30
Bayline Mechanical & Electrical   Subcontractor  Mechanical,Electrical   Owen Clarke     owen@baylinemechanical.example    416-555-0800  Toronto      ON        1              3       890123456RT0001  Net 30
`;

/** By column; the database turns the texts of number columns into numbers. */
export function demoVendors(): Record<string, string>[] {
  const [names = [], ...lines] = vendors
    .trim()
    .split('\n')
    .map(line => line.split(/ {2,}/));
  return lines.map(cells => Object.fromEntries(names.map((name, column) => [name, cells[column] ?? ''])));
}
