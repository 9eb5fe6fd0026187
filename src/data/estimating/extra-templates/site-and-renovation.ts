/** Lines: name, unit, labour and material per unit, remarks. `notation.ts` says what the remarks mean. */
export const siteAndRenovation = `
# Civil / Site  #65a30d

## Topsoil Strip, Cut/Fill & Backfill
Bulk earthworks for building pad.
EW1  Earthworks  cy
  Topsoil Strip & Stockpile               cy        6.00         0  follows
  Bulk Cut & Fill                         cy        9.50         0
  Imported Granular Fill                  cy       10.00     32.00  waste 10
  Haul & Disposal of Surplus              cy       12.00     14.00
  Backfill & Compaction                   cy       14.00         0
  Layout Survey & Compaction Tests        ls           0   3500.00

# Site Utilities  #15803d

## Watermain & Sanitary Service
Building services from property line.
UT1  Services  lf
  Trench Excavation & Backfill            lf       28.00      6.00  follows
  Pipe Bedding                            lf           0      5.00  waste 10, follows
  Watermain 150 mm PVC                    lf       12.00     22.00  waste 3
  Sanitary Sewer 150 mm PVC               lf       11.00     14.00  waste 3
  Valve & Box                             ea      450.00   1400.00
  Sanitary Manhole                        ea     1800.00   3600.00
  Connection to Main                      ea     2800.00   1800.00
  Flushing, Chlorination & Testing        ls     1200.00    600.00

## Stormwater Management
Storm sewer, CBs, oil-grit separator.
SW1  Storm  lf
  Storm Sewer 300 mm PVC                  lf       34.00     28.00  waste 3, follows
  Catch Basin                             ea      950.00   1800.00
  Storm Manhole                           ea     1800.00   3900.00
  Oil-Grit Separator                      ea     3500.00  18000.00

# Road Works / Paving  #3f3f46

## Parking Lot / Roadway — Asphalt
Granular base, HL3/HL8 asphalt, line painting.
RD1  Asphalt Pavement  sqft
  Subgrade Prep & Proof Roll              sqft      0.35      0.05  follows
  Granular B Sub-Base (300 mm)            sqft      0.55      1.10  waste 5, follows
  Granular A Base (150 mm)                sqft      0.45      0.75  waste 5, follows
  HL8 Binder Course (50 mm)               sqft      0.55      1.35  waste 3, follows
  HL3 Surface Course (40 mm)              sqft      0.55      1.20  waste 3, follows
  Line Painting                           lf        0.35      0.25  waste 5
  Signs & Wheel Stops                     ea       65.00    140.00

## Concrete Curb & Sidewalk
Barrier curb and 125 mm sidewalk.
CW1  Curb & Walk  lf
  Barrier Curb                            lf       16.00     14.00  waste 5, follows
  Granular Base under Curb                lf        2.50      3.00  waste 5, follows
  Concrete Sidewalk (125 mm)              sqft      5.50      4.80  waste 5
  Tactile Warning Plate                   ea       85.00    220.00  waste 5

# Landscaping  #16a34a

## Softscape — Sod, Planting & Topsoil
Topsoil, sod / seed, trees and shrubs.
LS1  Softscape  sqft
  Subgrade Prep & Fine Grading            sqft      0.20      0.03  follows
  Topsoil (150 mm)                        sqft      0.35      0.70  waste 10, follows
  Sod                                     sqft      0.45      0.60  waste 5
  Mulch Beds                              sqft      0.60      0.70  waste 10
  Trees (60 mm caliper)                   ea      180.00    450.00  waste 5
  Shrubs                                  ea       22.00     45.00  waste 5
  Watering & Warranty Care                ls      900.00    250.00

## Hardscape — Interlock & Retaining Walls
Pavers, segmental retaining wall, steps.
HS1  Interlock Paving  sqft
  Excavate & Granular Base (200 mm)       sqft      2.50      1.80  waste 10, follows
  Concrete Pavers                         sqft      4.50      5.50  waste 5, follows
  Bedding Sand / Polymeric Joint Sand     sqft      0.40      0.60  waste 10, follows
  Edge Restraint                          lf        2.00      2.50  waste 5
RW1  Retaining Wall  sqft
  Segmental Wall Units                    sqft     14.00     22.00  waste 5, follows
  Geogrid                                 sqft      1.50      2.00  waste 10, follows
  Clear Stone Drainage + Perforated Pipe  lf        6.00      8.00  waste 5
  Cap Units                               lf        6.00     14.00  waste 5
  Engineering (walls > 1.0 m)             ls           0   2500.00

## Irrigation System
Zoned irrigation with controller.
IR1  Irrigation  ea
  Irrigation Zone (valve & heads)         ea      350.00    420.00  follows
  Lateral Piping                          lf        2.20      1.30  waste 8
  Controller & Rain Sensor                ea      220.00    380.00
  Backflow Preventer & Connection         ea      450.00    650.00

# Fencing  #4d7c0f

## Chain Link & Wood Privacy Fence
Perimeter / residential fencing with gates.
FN1  Chain Link  lf
  Chain Link Fabric & Posts               lf       14.00     18.00  waste 3, follows
  Top Rail & Tension Wire                 lf        3.00      4.50  waste 5
  Chain Link Gate                         ea      280.00    750.00
FN2  Wood Privacy  lf
  Posts, Rails & Footings                 lf       12.00     12.00  waste 5, follows
  Fence Boards                            lf        8.00     14.00  waste 8, follows
  Wood Gate & Hardware                    ea      180.00    240.00

# Landscaping  #16a34a

## Deck — Pressure Treated / Composite
Residential deck with railing and stairs.
DK1  Deck  sqft
  Footings / Helical Piles                ea      150.00    120.00  waste 5
  Pressure-Treated Framing                sqft      4.50      4.20  waste 10, follows
  Decking Boards                          sqft      5.00      8.50  waste 8, follows
  Joist Hangers & Deck Screws             sqft         0      0.65  waste 5, follows
  Railing                                 lf       22.00     45.00  waste 5
  Stairs (per riser)                      ea       85.00     70.00  waste 5

# Abatement / Hazmat  #9f1239

## Asbestos Abatement — Type 3
Ontario Reg. 278/05 Type 3 removal.
AB1  Abatement  sqft
  Designated Substance Survey             ls           0   2500.00
  Containment / Negative Air Setup        sqft      2.50      1.20  follows
  ACM Removal (drywall compound / tile)   sqft      6.00      1.50  follows
  Waste Disposal (licensed)               cy           0    180.00
  Air Monitoring & Clearance              ls           0   2800.00

# Residential Renovation  #be185d

## Bathroom Renovation — Full
Gut and rebuild a standard 3-piece bath.
BA1  Bathroom  ls
  Demo & Disposal                         ls      900.00    350.00
  Plumbing Rough-in & Finish              ls     2200.00    600.00
  Electrical (fan, GFCI, lighting)        ls      900.00    350.00
  Cement Board / Waterproofing Membrane   sqft      3.50      3.00  waste 10
  Wall & Floor Tile                       sqft     12.00      8.00  waste 10
  Vanity + Top + Faucet                   ea      250.00   1400.00
  Tub / Shower Base + Valve               ea      450.00   1200.00
  Toilet                                  ea      150.00    420.00
  Drywall, Paint & Accessories            ls     1200.00    400.00

## Basement Finishing
Framed, insulated, drywalled basement.
BS1  Basement  sqft
  Wall Framing                            sqft      1.80      1.10  waste 10, follows
  Insulation & Vapour Barrier             sqft      0.70      1.25  waste 5, follows
  Drywall, Taping & Paint                 sqft      3.60      1.40  waste 10, follows
  Vinyl Plank Flooring                    sqft      1.80      3.60  waste 10
  Electrical Rough-in & Lighting          sqft      2.80      1.80  follows
  Interior Doors & Trim                   ea      180.00    340.00
  Permit & Inspections                    ls           0    650.00

## Kitchen Renovation
Kitchen remodel excluding appliances.
KR1  Kitchen Reno  ls
  Demo & Disposal                         ls     1200.00    450.00
  Cabinets (supply & install)             ls     2800.00   9500.00
  Countertops                             sqft     14.00     75.00
  Backsplash Tile                         sqft     12.00      9.00  waste 10
  Flooring                                sqft      3.50      6.00  waste 10
  Plumbing Reconnection                   ls     1400.00    450.00
  Electrical & Lighting                   ls     1800.00    750.00
  Drywall, Paint & Trim                   ls     1600.00    450.00

# Scaffolding / Hoisting  #57534e

## Scaffold & Hoisting Rental
Frame scaffold, swing stage, boom lift.
AC1  Access Equipment  week
  Frame Scaffold (per sqft of face)       sqft      1.20      0.35
  Boom Lift 60'                           week         0   1650.00
  Scissor Lift 26'                        week         0    450.00
  Swing Stage                             week         0   1200.00
  Delivery / Pick-up                      ea           0    350.00

# Cleaning  #64748b

## Construction & Final Clean
Progressive and final clean, waste bins.
CL1  Cleaning  sqft
  Progressive Cleaning                    sqft      0.15      0.02  follows
  Final Clean                             sqft      0.30      0.05  follows
  Window Cleaning                         sqft      0.35      0.05
  Waste Bin (rental & disposal)           week         0    650.00

# Flooring  #0e7490

## Wall Tile — Showers & Feature Walls
Porcelain wall tile on membrane.
WT1  Wall Tile  sqft
  Waterproofing Membrane                  sqft      1.80      1.90  waste 10, follows
  Porcelain Wall Tile                     sqft     12.00      7.50  waste 10, follows
  Thinset & Grout                         sqft         0      0.95  waste 10, follows
  Metal Edge Trim                         lf           0      6.50  waste 10
`;
