/** Lines: name, unit, labour and material per unit, remarks. `notation.ts` says what the remarks mean. */
export const siteAndGeneral = `
# Civil / Site  #65a30d

## Excavation — Mass Cut
Mass excavation with truck haul
EX1  Excavation  cy
  Excavator (rental)             hr            0    285.00
  Operator                       hr        95.00         0  untaxed
  Truck Haul                     cy            0     12.00  follows
  Disposal Fee                   cy            0     18.00  follows

## Asphalt Paving — Standard
3in asphalt on granular base
AP1  Asphalt Paving  sqft
  Granular Base 6in              sqft       0.50      0.90  waste 5, follows
  Asphalt Binder 2in             sqft       0.55      1.45  waste 5, follows
  Asphalt Wear 1.5in             sqft       0.55      1.25  waste 5, follows
  Line Painting                  lf         0.35      0.25
  Saw-cut / Joints               lf         1.60      0.20

## Catch Basin
Precast catch basin with frame and grate
CB1  Catch Basin  ea
  Excavation                     cy        28.00         0  follows
  Granular Bedding               cy        12.00     38.00
  Precast CB                     ea       380.00    950.00  follows
  Frame & Grate                  ea        80.00    420.00
  Set & Grout                    ea       220.00     60.00
  Backfill & Compact             cy        22.00         0

## Storm Pipe — Trench
Trenched storm pipe (HDPE) with bedding
SP1  Storm Pipe  lf
  Trench Excavation              lf        14.00         0  follows
  Bedding (sand)                 lf         3.00      4.50
  HDPE Pipe (8in)                lf         9.00     12.50
  Couplings                      ea        12.00     28.00
  Backfill & Compact             lf         8.00         0

# Civil / Site  #84cc16

## Civil — Site Grading & Drainage
Earthworks, grading, storm drainage, and site restoration
CV1  Earthworks  cy
  Topsoil Strip & Stockpile      cy         4.50         0  follows, untaxed
  Rough Grading / Bulk Cut       cy         6.50         0  untaxed
  Imported Fill (granular A)     cy         5.00     28.00
  Compaction                     cy         2.00         0  untaxed
CV2  Drainage  lf
  Storm Sewer (300mm)            lf        45.00     35.00
  Catch Basin                    ea       850.00    650.00
  Weeping Tile (perf. pipe)      lf         8.00      5.00
  Swale Formation                lf         4.00         0  untaxed
CV3  Paving  sqft
  Granular A Base                sqft       0.50      0.85  follows
  HL4 (25mm) Binder              sqft       0.65      1.20  follows
  HL3 (19mm) Surface             sqft       0.70      1.40  follows
  Curb & Gutter (concrete)       lf        22.00     18.00
  Line Painting                  ls            0         0  untaxed
CV4  Restoration  sqft
  Topsoil Replace (100mm)        sqft       0.35      0.60
  Hydroseeding                   sqft       0.08      0.12
  Sodding                        sqft       0.45      0.85
CV5  Equipment  ls
  Excavator (day rate)           day           0         0  untaxed, group "Equipment"
  Grader                         day           0         0  untaxed, group "Equipment"
  Compactor / Roller             day           0         0  untaxed, group "Equipment"
  Dump Trucks                    day           0         0  untaxed, group "Equipment"

## Civil — Concrete Foundations & Flat Work
Foundation walls, footings, slabs-on-grade, and concrete flat work
CF1  Footings  lf
  Excavate Footing               lf        12.00         0  untaxed
  Form & Pour Footing            lf        28.00     24.00
  Rebar (10M)                    lf         1.40      0.95
CF2  Foundation Walls  sqft
  ICF Foundation Wall            sqft      12.00     16.00  follows
  Poured Concrete Wall (8")      sqft      11.00     12.00  follows
  Waterproofing Membrane         sqft       1.20      1.60  follows
  Delta Board / Protection       sqft       0.45      0.85  follows
CF3  Slabs  sqft
  Granular Sub-base (150mm)      sqft       0.55      0.75  follows
  Vapour Barrier                 sqft       0.10      0.12  follows
  Concrete Slab (4")             sqft       3.20      3.60  waste 8, follows
  Welded Wire Mesh (WWF)         sqft       0.20      0.35  follows
  Trowel Finish                  sqft       0.95         0  follows, untaxed
CF4  Equipment  ls
  Concrete Pump                  day           0         0  group "Equipment", untaxed
  Formwork System (rental)       month         0         0  group "Equipment", untaxed

# Demolition  #dc2626

## Selective Interior Demo
Interior strip-out with disposal
D1  Interior Demo  sqft
  Drywall / Framing Removal      sqft       2.20         0  follows
  Flooring Removal               sqft       1.30         0  follows
  Ceiling Removal                sqft       1.10         0  follows
  Bin / Disposal                 ls            0    850.00
  Final Cleanup                  sqft       0.30      0.05  follows

## Concrete Demo — Slab
Saw-cut, break and dispose of concrete slab
CD1  Slab Demo  sqft
  Saw-cut Edges                  lf         5.50         0
  Break & Remove                 sqft       4.50         0  follows
  Truck Haul                     cy            0     14.00
  Disposal Fee                   cy            0     22.00

# General Conditions  #94a3b8

## GC — Standard Site
Standard general conditions package for medium project
GC1  Site Setup  ls
  Mobilization / Demobilization  ls            0         0  untaxed
  Site Hoarding & Protection     ls            0         0
  Temporary Facilities           month         0         0
  Waste Bin / Removal            ls            0         0
  Temporary Power                month         0    250.00
  Temporary Water                month         0    150.00
GC2  Supervision  hr
  Site Supervision               hr        95.00         0  untaxed
  Project Management             hr       125.00         0  untaxed
  Foreman                        hr        80.00         0  untaxed
GC3  Admin & Compliance  ls
  Building Permits               ls            0         0  untaxed
  Shop Drawings                  ls            0         0  untaxed
  As-Built Drawings              ls            0         0  untaxed
  WSIB / Safety Plan             ls            0         0  untaxed
  Insurance                      ls            0         0  untaxed
  Bonds (PB / LB)                ls            0         0  untaxed
GC4  Access Equipment  month
  Frame Scaffold                 month         0         0
  Boom / Scissor Lift            month         0         0
  Material Hoist                 month         0         0
GC5  PM & Estimating  hr
  Project Manager                hr       125.00         0  untaxed
  Estimating                     hr       110.00         0  untaxed
  Coordination / Admin           hr        75.00         0  untaxed
  Submittal / RFI Review         hr        95.00         0  untaxed
  Project Closeout               ls            0         0  untaxed

## GC — Major Project
Comprehensive GC package for large/high-rise project
M1  Site Setup  ls
  Mobilization / Demobilization  ls            0         0  untaxed
  Site Office Trailer            month         0   1200.00
  Site Fencing & Hoarding        lf         8.00     12.00
  Tower Crane (rental)           month         0         0  untaxed
  Material Hoist                 month         0         0  untaxed
M2  Supervision  hr
  Project Manager                hr       125.00         0  untaxed
  Site Superintendent            hr       115.00         0  untaxed
  Assistant Super                hr        90.00         0  untaxed
  Project Coordinator            hr        80.00         0  untaxed
  Field Engineer                 hr        95.00         0  untaxed
M3  Compliance  ls
  Building Permits               ls            0         0  untaxed
  Performance Bond               ls            0         0  untaxed
  Labour & Material Bond         ls            0         0  untaxed
  Wrap-up Liability Insurance    ls            0         0  untaxed
  WSIB / Safety Program          ls            0         0  untaxed
M4  PM & Estimating  hr
  Senior Project Manager         hr       145.00         0  untaxed
  Estimating (pre-con)           hr       110.00         0  untaxed
  Coordination / Admin           hr        75.00         0  untaxed
  Submittal / RFI Review         hr        95.00         0  untaxed
  QA / QC Inspections            hr       100.00         0  untaxed
  Project Closeout               ls            0         0  untaxed

# Miscellaneous  #94a3b8

## Allowance — Standard
Catch-all allowances for unforeseen items
A1  Allowances  ls
  Cash Allowance                 ls            0         0
  Contingency (separate)         ls            0         0
  Owner-Directed Change          ls            0         0
`;
