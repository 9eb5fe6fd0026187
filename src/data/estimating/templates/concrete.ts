/** Lines: name, unit, labour and material per unit, remarks. `notation.ts` says what the remarks mean. */
export const concrete = `
# Concrete  #475569

## Slab on Grade — Standard
Reinforced concrete slab on grade with vapour barrier
SOG1  Slab on Grade  sqft
  Granular Base / Compaction   sqft      0.40      0.65  waste 5, follows
  Vapour Barrier (6 mil poly)  sqft      0.10      0.12  waste 10, follows
  Edge Formwork                lf        4.50      1.20  waste 5
  Concrete Supply (32 MPa)     cy           0    235.00  waste 5
  Concrete Pump                ls           0    850.00
  Concrete Placement           sqft      1.20         0  follows
  Float & Trowel Finish        sqft      1.20         0  follows
  Curing Compound              sqft      0.15      0.30  waste 5, follows
  Saw-cut Control Joints       lf        1.50      0.10

## Suspended Slab — Standard
Suspended slab with formwork, rebar layout, pump and finish
SS1  Suspended Slab  sqft
  Slab Formwork (deck)         sqft      5.50      2.80  waste 8, follows
  Edge Forms                   lf        4.50      1.50
  Concrete Supply (35 MPa)     cy           0    255.00  waste 5
  Concrete Pump (boom)         ls           0   1400.00
  Concrete Placement           sqft      1.40         0  follows
  Power Trowel Finish          sqft      1.10         0  follows
  Curing Compound              sqft      0.15      0.30  waste 5, follows
  Form Strip & Reshore         sqft      1.80      0.35  follows

## Strip Footing — Standard
Continuous strip footing with formwork
F1  Strip Footing  lf
  Excavation (machine)         lf        9.50         0  follows
  Formwork                     sqft      4.50      1.80  waste 8
  Concrete Supply              cy           0    235.00  waste 6
  Concrete Placement           cy       55.00         0
  Anchor Bolts                 ea        6.00      8.00
  Hydraulic Cement Patch       ls      120.00     80.00

## Pad Footing — Standard
Isolated pad footing for columns
PF1  Pad Footing  ea
  Excavation                   cy       28.00         0  follows
  Formwork                     sqft      5.00      1.80  waste 8
  Concrete                     cy           0    235.00  waste 6, follows
  Placement                    cy       55.00         0  follows
  Anchor Bolts (4ea)           ea       45.00     60.00

## Concrete Wall — Standard
Cast-in-place reinforced concrete wall
W1  Concrete Wall  sqft
  Two-Side Formwork            sqft      8.50      2.60  waste 8, follows
  Wall Ties / Snap Ties        ea        0.30      1.40
  Concrete Supply              cy           0    240.00  waste 6
  Concrete Placement           cy       60.00         0
  Form Strip & Cleanup         sqft      1.80      0.10  follows
  Patching / Tie Holes         sqft      0.60      0.10  follows

## Concrete Column — Standard
Round or rectangular column with formwork
C1  Column  lf
  Sonotube / Form              lf       14.00     18.00  waste 5, follows
  Concrete Supply              cy           0    240.00  waste 8
  Pump / Placement             lf       12.00      4.00  follows
  Form Strip                   lf        5.00         0  follows

## Sidewalk / Curb — Standard
Exterior flatwork — sidewalk, curb and gutter
SW1  Sidewalk  sqft
  Granular Base                sqft      0.60      0.85  waste 5, follows
  Edge Forms                   lf        3.00      1.20
  Concrete Supply              cy           0    240.00  waste 8
  Placement & Finish           sqft      1.80         0  follows
  Broom Finish                 sqft      0.45         0  follows
  Tooled Joints                lf        0.90         0
  Curing Compound              sqft      0.15      0.30  waste 5, follows
CG1  Curb & Gutter  lf
  Curb Forms (steel)           lf        6.00      2.20
  Concrete Supply              cy           0    240.00  waste 8
  Curb Placement & Finish      lf        9.50         0  follows

## Concrete Stair — Standard
Cast-in-place concrete stair with riser forms
ST1  Concrete Stair  lf
  Stringer / Riser Forms       sqft     14.00      3.50  waste 10, follows
  Concrete Supply              cy           0    245.00  waste 10
  Concrete Placement           lf       16.00         0  follows
  Stair Tread Finish           lf        8.50      1.20  follows
  Form Strip                   sqft      2.80         0  follows

# Rebar  #92400e

## Slab Rebar — Standard
Mat reinforcing for slab on grade or suspended slab
SR1  Slab Rebar  ton
  Rebar 10M                    ton          0   1450.00  waste 3, follows
  Rebar 15M                    ton          0   1380.00  waste 3
  Welded Wire Mesh             sqft      0.10      0.45  waste 8
  Installation                 ton     850.00         0  follows
  Tie Wire                     ls           0     80.00
  Slab Bolsters / Chairs       ls           0    180.00

## Wall Rebar — Standard
Vertical and horizontal wall reinforcing
WR1  Wall Rebar  ton
  Rebar 15M                    ton          0   1380.00  waste 3, follows
  Rebar 20M                    ton          0   1360.00  waste 3
  Installation                 ton     900.00         0  follows
  Dowels / Couplers            ea        6.00     14.00
  Wall Spacers                 ls           0    150.00

## Footing Rebar — Standard
Bottom and top mats for footing reinforcing
FR1  Footing Rebar  ton
  Rebar 15M                    ton          0   1380.00  waste 3, follows
  Rebar 20M                    ton          0   1360.00  waste 3
  Rebar 25M                    ton          0   1350.00  waste 3
  Installation                 ton     800.00         0  follows
  Tie Wire                     ls           0     80.00
  Footing Chairs               ls           0    150.00

## Column Rebar — Standard
Vertical bars and ties for column reinforcing
CR1  Column Rebar  ton
  Rebar 20M (verticals)        ton          0   1360.00  waste 3, follows
  Rebar 25M (verticals)        ton          0   1350.00  waste 3
  Rebar 10M (ties)             ton          0   1550.00  waste 5
  Installation                 ton     980.00         0  follows
  Mechanical Couplers          ea       12.00     38.00

## Beam Rebar — Standard
Top, bottom and stirrup reinforcing for beams
BR1  Beam Rebar  ton
  Rebar 20M / 25M              ton          0   1360.00  waste 3, follows
  Stirrups 10M                 ton          0   1580.00  waste 5
  Installation                 ton     950.00         0  follows
  Tie Wire                     ls           0     80.00

# Formwork  #7c2d12

## Wall Forms — Standard
Conventional plywood wall forms
WF1  Wall Form  sqft
  Plywood Sheathing            sqft         0      1.50  waste 10, follows
  Strongbacks / Walers         lf        1.20      2.50  waste 5
  Snap Ties                    ea        0.30      1.40
  Form Erect                   sqft      5.50      0.20  follows
  Form Strip                   sqft      1.80         0  follows
  Form Oil                     sqft      0.10      0.05  waste 5, follows

## Column Forms — Standard
Column form including erect, strip and clean
CF1  Column Form  sqft
  Plywood Form Material        sqft         0      1.80  waste 12, follows
  Column Clamps                ea        2.50      4.50
  Form Erect                   sqft      6.50      0.20  follows
  Form Strip                   sqft      2.00         0  follows
  Form Oil                     sqft      0.10      0.05  waste 5, follows

## Slab Deck Forms — Standard
Slab deck (shoring + ply + edge)
SF1  Slab Deck  sqft
  Shoring (rental)             sqft      0.40      1.10  follows
  Plywood Sheathing            sqft         0      1.50  waste 10, follows
  Joists / Stringers           sqft         0      1.20  waste 5
  Form Erect                   sqft      3.80      0.20  follows
  Form Strip & Reshore         sqft      1.60      0.20  follows

## Footing Forms — Standard
Strip / pad footing formwork
FF1  Footing Form  sqft
  Plywood + Stakes             sqft         0      1.60  waste 12, follows
  Form Erect                   sqft      3.60      0.15  follows
  Form Strip                   sqft      1.20         0  follows

## Beam Forms — Standard
Edge and bottom forms for cast-in-place beams
BF1  Beam Form  sqft
  Plywood Form Material        sqft         0      1.80  waste 10, follows
  Joists / Stringers           sqft         0      1.40  waste 5
  Form Erect                   sqft      7.50      0.25  follows
  Form Strip                   sqft      2.40         0  follows
`;
