/** Lines: name, unit, labour and material per unit, remarks. `notation.ts` says what the remarks mean. */
export const structureAndEnvelope = `
# Masonry  #b45309

## Concrete Block Wall — 8″
Load-bearing / partition CMU wall with reinforcing and grout.
M1  CMU Wall  sqft
  8″ Concrete Block                                sqft      7.50      4.60  waste 5, follows
  Mortar                                           sqft         0      0.55  waste 10, follows
  Horizontal Joint Reinforcing (every 2nd course)  sqft      0.25      0.35  waste 5, follows
  Vertical Rebar + Grout Cells                     lf        3.20      2.80  waste 5
  Bond Beam / Lintels                              lf        9.00     11.00  waste 5
  Masonry Scaffold                                 sqft      1.10      0.40  follows
  Cleaning & Pointing                              sqft      0.45      0.10  follows

## Brick Veneer — Standard
Clay brick veneer on ties over air barrier.
BV1  Brick Veneer  sqft
  Clay Brick                                       sqft     12.50      5.50  waste 5, follows
  Mortar                                           sqft         0      0.65  waste 10, follows
  Brick Ties                                       sqft         0      0.45  waste 5, follows
  Air Barrier Membrane                             sqft      1.10      1.20  waste 10, follows
  Through-Wall Flashing & Weep Vents               lf        5.00      4.50  waste 5
  Steel Lintels (loose)                            lf        6.00     18.00
  Masonry Scaffold                                 sqft      1.10      0.40  follows

## Natural Stone / Thin Stone Veneer
Adhered or anchored stone veneer.
SV1  Stone Veneer  sqft
  Thin Stone Veneer                                sqft     16.00     18.00  waste 8, follows
  Mortar Bed & Metal Lath                          sqft      2.40      1.60  waste 10, follows
  Corner Pieces                                    lf       12.00     26.00  waste 10
  Cleaning & Sealing                               sqft      0.60      0.30  follows

# Structural Steel  #334155

## Structural Steel Frame
Supply, fabricate and erect structural steel by tonnage.
S1  Steel Frame  ton
  Structural Steel Supply (W/HSS)                  ton          0   3200.00  waste 3, follows
  Shop Fabrication                                 ton    1400.00         0  follows
  Shop Primer                                      ton     120.00     90.00  follows
  Erection (crew + crane)                          ton    1100.00         0  follows
  Connections / Bolts                              ton          0    180.00  waste 5, follows
  Shop Drawings / Engineering                      ls           0   6500.00
  Mobile Crane                                     day          0   2400.00

## Steel Deck
Roof / composite floor deck.
D1  Steel Deck  sqft
  Steel Deck 38 mm                                 sqft      1.20      3.20  waste 3, follows
  Deck Fastening / Puddle Welds                    sqft      0.60      0.15  follows
  Edge Angle / Pour Stop                           lf        4.50      6.00  waste 3
  Shear Studs                                      ea        2.50      2.20  waste 2

# Misc. Metals  #475569

## Steel Stair + Railings
Pan stair with guards and handrails.
ST1  Steel Stair  ea
  Pan Stair Flight (shop fabricated)               ea           0   6800.00  follows
  Stair Erection                                   ea     2400.00         0  follows
  Guards & Handrails — supply & install            lf       45.00    120.00
  Shop Drawings / Engineering                      ls           0   1800.00

## Misc. Metals — Allowance Items
Lintels, bollards, ladders, embeds.
MM1  Misc Metals  ls
  Loose Lintels                                    lf        6.00     18.00
  Pipe Bollards (concrete filled)                  ea      180.00    320.00
  Roof Access Ladder                               ea      450.00   1400.00
  Embed Plates / Angles                            ea       35.00     60.00
  Galvanizing                                      lb           0      0.75

# Wood Framing  #a16207

## Residential Wood Frame — Walls
2x6 exterior / 2x4 interior stud walls with sheathing.
W1  Exterior Wall 2x6  sqft
  2x6 Studs & Plates                               sqft      2.20      1.65  waste 10, follows
  Headers & Beams                                  lf        4.50      7.50  waste 10
  OSB Sheathing                                    sqft      0.75      0.95  waste 8, follows
  House Wrap                                       sqft      0.20      0.18  waste 10, follows
  Nails / Fasteners                                sqft         0      0.12  follows
  Hold-Downs / Connectors                          ea           0     18.00  waste 5
W2  Interior Wall 2x4  sqft
  2x4 Studs & Plates                               sqft      1.60      0.95  waste 10, follows
  Blocking & Backing                               lf        1.50      1.10  waste 10
  Door Openings (frame-out)                        ea       45.00     22.00  waste 5

## Floor & Roof Framing
Engineered joists / trusses with sheathing.
FL1  Floor System  sqft
  Engineered I-Joists                              sqft      1.80      3.60  waste 5, follows
  Rim Board                                        lf        2.20      4.20  waste 5
  T&G Subfloor Sheathing                           sqft      0.80      1.55  waste 8, follows
  Joist Hangers & Subfloor Glue                    ls           0    450.00  waste 5
RF1  Roof System  sqft
  Roof Trusses                                     sqft      1.60      4.20  waste 2, follows
  Roof Sheathing & H-Clips                         sqft      0.80      1.05  waste 8, follows
  Truss Bracing                                    sqft      0.25      0.20  waste 5, follows
  Fascia & Sub-Fascia                              lf        2.80      2.40  waste 8
  Crane (truss lift)                               day          0   1600.00

# Finish Carpentry / Millwork  #92400e

## Interior Trim & Doors — Residential
Pre-hung doors, casing, baseboard.
TR1  Trim Package  ea
  Pre-Hung Interior Door                           ea      120.00    240.00  follows
  Passage / Privacy Set                            ea       35.00     55.00
  Door & Window Casing                             lf        1.80      1.60  waste 10
  Baseboard                                        lf        1.80      1.70  waste 10
  Window Stool & Apron                             ea       65.00     60.00
  Closet Shelving & Rod                            lf        6.00      9.00

## Architectural Millwork — Commercial
Plastic-laminate casework and counters.
MW1  Casework  lf
  Base Cabinets (plastic laminate)                 lf       75.00    240.00  follows
  Upper Cabinets (plastic laminate)                lf       55.00    190.00
  Laminate Countertop                              lf       22.00     48.00
  Shop Drawings & Samples                          ls           0   1800.00
  Delivery & Site Touch-Up                         ls      450.00    350.00

## Kitchen Cabinets & Countertops — Residential
Stock / semi-custom kitchen.
K1  Kitchen  lf
  Base Cabinets                                    lf       45.00    220.00  follows
  Wall Cabinets                                    lf       40.00    180.00
  Quartz Countertop                                sqft     14.00     75.00
  Backsplash Tile                                  sqft     12.00      9.00  waste 10
  Sink & Faucet                                    ea      180.00    520.00

# Siding & Eavestrough  #0f766e

## Vinyl Siding — Residential
Vinyl siding with trims, soffit and fascia.
VS1  Vinyl Siding  sqft
  Vinyl Siding                                     sqft      2.40      1.90  waste 10, follows
  Corners, Starter & J-Trim                        lf        1.40      1.20  waste 10
  Vented Soffit                                    sqft      3.20      2.60  waste 8
  Aluminum Fascia                                  lf        3.20      2.40  waste 8

## Eavestrough & Downspouts
5″ seamless aluminum eavestrough.
EV1  Eavestrough  lf
  5″ Seamless Eavestrough                          lf        4.00      3.20  waste 3, follows
  Downspouts                                       lf        3.50      3.00  waste 3
  Corners, Outlets & End Caps                      ea       12.00     14.00  waste 5

# Firestopping / Fireproofing  #ea580c

## Firestopping — Penetrations & Joints
UL-listed firestop systems.
FS1  Firestopping  ea
  Pipe / Conduit Penetration                       ea       35.00     22.00  waste 5
  Duct / Cable Tray Penetration                    ea       85.00     60.00
  Top-of-Wall Joint                                lf        6.00      4.50  waste 10
  Inspection & Labelling                           ls      450.00    150.00

## Spray Fireproofing — Steel
Cementitious SFRM on beams / columns.
FP1  SFRM  sqft
  Surface Prep & Masking                           sqft      0.35      0.10  follows
  Cementitious SFRM                                sqft      1.80      1.10  waste 10, follows
  Thickness & Bond Testing                         ls           0   1200.00

# Insulation  #0891b2

## Rigid Board — Exterior Continuous
XPS / mineral wool continuous insulation.
CI1  Continuous Insulation  sqft
  Rigid Board 2″ (XPS / mineral wool)              sqft      0.80      2.10  waste 5, follows
  Fasteners & Washers                              sqft         0      0.30  waste 5, follows
  Joint Tape                                       lf        0.30      0.25  waste 10

## Blown-in Attic Insulation
Loose-fill cellulose / fibreglass to R-60.
AT1  Attic  sqft
  Blown Insulation R-60                            sqft      0.80      1.25  waste 5, follows
  Rafter Vents / Baffles                           ea        4.00      3.00  waste 5
  Attic Hatch (insulated, gasketed)                ea       45.00     65.00
`;
