/** Lines: name, unit, labour and material per unit, remarks. `notation.ts` says what the remarks mean. */
export const interiorFinishes = `
# Drywall  #7c3aed

## Interior Drywall Partition
Metal stud + 5/8 GWB BOTH sides — finished interior partition (outside-face → inside-face layer order)
P1  Drywall Partition  sqft
  Drywall 5/8″ Type X (side A — outside)     sqft       0.90      0.85  waste 7, area ×1, group "Outside Face"
  Top Track (92mm, 10′ stick)                pc         1.50      2.40  waste 5, length_div ÷10, group "Framing"
  Bottom Track (92mm, 10′ stick)             pc         1.50      2.40  waste 5, length_div ÷10, group "Framing"
  Metal Stud (92mm @ 16″ oc)                 lf         1.80      1.20  waste 5, stud_lf at 16 in, group "Framing"
  Insulation (R-12 Batt)                     sqft       0.40      0.85  waste 10, area ×1, group "Cavity"
  Vapour Barrier (6 mil poly)                sqft       0.20      0.15  waste 8, area ×1, group "Cavity"
  Drywall 5/8″ Type X (side B — inside)      sqft       0.90      0.85  waste 7, area ×1, group "Inside Face"
  Taping & Mudding (Level 4, both sides)     sqft       0.85      0.20  waste 12, area ×2, group "Finishing"
  Corner Bead                                lf         0.60      0.45  waste 8, group "Finishing"
  Primer (both sides)                        sqft       0.30      0.20  waste 5, area ×2, group "Finishing"
  Acoustic Sealant (top + bot)               lf         0.30      0.20  waste 8, length ×2, group "Perimeter"

## Exterior Drywall Partition
Metal stud + DensGlass exterior face + Type X interior face — backup wall behind cladding (exterior → interior layer order)
EX1  Exterior Drywall  sqft
  Sheathing Tape / Joint Seal (exterior)     lf         0.40      0.30  waste 8, length ×2, group "Exterior Face"
  DensGlass 5/8″ (exterior face)             sqft       1.00      1.60  waste 7, area ×1, group "Exterior Face"
  Top Track (92mm, 10′ stick)                pc         1.50      2.80  waste 5, length_div ÷10, group "Framing"
  Bottom Track (92mm, 10′ stick)             pc         1.50      2.80  waste 5, length_div ÷10, group "Framing"
  Metal Stud (92mm @ 16″ oc)                 lf         2.00      1.60  waste 5, stud_lf at 16 in, group "Framing"
  Insulation (R-22 Batt)                     sqft       0.50      1.40  waste 10, area ×1, group "Cavity"
  Vapour Barrier (6 mil poly, warm side)     sqft       0.20      0.15  waste 8, area ×1, group "Cavity"
  Drywall 5/8″ Type X (interior face)        sqft       0.90      0.85  waste 7, area ×1, group "Interior Face"
  Taping & Mudding (Level 4, interior only)  sqft       0.85      0.20  waste 12, area ×1, group "Finishing"
  Corner Bead                                lf         0.60      0.45  waste 8, group "Finishing"
  Primer (interior face)                     sqft       0.30      0.20  waste 5, area ×1, group "Finishing"
  Acoustic / Air Sealant (top + bot)         lf         0.30      0.20  waste 8, length ×2, group "Perimeter"

## Ceiling Drywall — Standard
Suspended drywall ceiling
DC1  Drywall Ceiling  sqft
  Hat Channel / Furring                      sqft       1.60      0.75  waste 5, follows
  Resilient Channel                          sqft       0.70      0.45  waste 5
  Drywall 5/8                                sqft       1.20      0.80  waste 8, follows
  Taping & Mudding                           sqft       0.95      0.20  follows
  Primer                                     sqft       0.30      0.20  waste 5, follows

## Soffit Drywall — Exterior
Exterior soffit drywall on hat channel
ES1  Exterior Soffit  sqft
  Hat Channel                                sqft       1.80      0.85  waste 5, follows
  Cement Board 5/8                           sqft       1.90      1.45  waste 8, follows
  Tape & Mud (cement)                        sqft       1.05      0.30  follows
  Trim & Reveals                             lf         3.20      2.60
  Primer & Paint                             sqft       0.85      0.40  waste 5, follows

# Drywall  #8b5cf6

## Drywall — Light Gauge Framing & Boarding
Metal stud framing, drywall boarding and taping
DW1  Metal Stud Framing  sqft
  Metal Track (floor/ceiling)                lf         1.20      0.90
  Metal Stud 3-5/8"                          lf         1.50      1.10
  Blocking (plywood/steel)                   ea        35.00     18.00
DW2  Boarding  sqft
  1/2" Drywall (single)                      sqft       0.85      0.60  waste 10, follows
  5/8" Type X Drywall                        sqft       0.90      0.85
  Moisture Resist (greenboard)               sqft       0.95      0.95
  Cement Board                               sqft       1.60      1.45
DW3  Taping & Finishing  sqft
  Tape & 3 Coat Mud                          sqft       0.85      0.20  follows
  Corner Bead (metal)                        lf         0.60      0.45
  Level 5 Skim Coat                          sqft       0.95      0.25
DW4  Insulation  sqft
  Batt Insulation (R20)                      sqft       0.50      1.15  follows
  Acoustic Batt (STC 40+)                    sqft       0.50      1.05
DW5  Equipment  ls
  Drywall Lift / Jack                        day           0         0  group "Equipment", untaxed
  Small Tools                                ls            0         0  group "Equipment"

# Acoustic Ceiling  #7c3aed

## T-Bar Ceiling — Standard
2x4 T-bar grid + acoustic tile
TB1  T-Bar Ceiling  sqft
  Main Tee (12')                             lf         0.70      0.95  waste 5
  Cross Tee 4'                               lf         0.55      0.80  waste 5
  Cross Tee 2'                               lf         0.55      0.75  waste 5
  Wall Angle                                 lf         0.60      0.55
  Ceiling Tile 2x4                           sqft       0.85      1.45  waste 8, follows
  Hanger Wire                                ea         1.20      0.35

# Flooring  #a16207

## Ceramic Tile — Standard
Floor tile on cement board with thinset
CT1  Ceramic Tile  sqft
  Cement Board Underlayment                  sqft       1.20      1.40  waste 8, follows
  Crack Isolation Membrane                   sqft       0.50      0.85  waste 5
  Thinset Mortar                             sqft          0      0.65  follows
  Ceramic Tile                               sqft       4.50      4.50  waste 10, follows
  Grout                                      sqft       0.80      0.50  follows
  Sealer                                     sqft       0.30      0.20  waste 5, follows
  Transition Strips                          lf         4.50      5.50

## Carpet Tile — Standard
Modular carpet tile on glue-down
CR1  Carpet Tile  sqft
  Floor Prep / Patch                         sqft       0.45      0.25  waste 5, follows
  Adhesive                                   sqft          0      0.35  follows
  Carpet Tile                                sqft       1.20      3.80  waste 8, follows
  Transition Strips                          lf         4.50      5.50

## LVT — Glue Down
Glue-down luxury vinyl tile
LV1  LVT  sqft
  Floor Prep / Patch                         sqft       0.45      0.25  waste 5, follows
  Adhesive                                   sqft          0      0.40  follows
  LVT Plank                                  sqft       1.80      3.60  waste 8, follows
  Cove Base 4in                              lf         1.40      1.30
  Transition Strips                          lf         4.50      5.50

## Hardwood — Engineered
Engineered hardwood, glue-down
HW1  Engineered Hardwood  sqft
  Floor Prep                                 sqft       0.60      0.30  waste 5, follows
  Adhesive                                   sqft          0      0.95  follows
  Engineered Plank                           sqft       3.50      7.50  waste 10, follows
  Reducer / Threshold                        lf         5.00      8.50
  Quarter Round                              lf         1.50      1.20

## Concrete Polish — Standard
Mechanically polished concrete
PC1  Polished Concrete  sqft
  Surface Grind                              sqft       1.80      0.30  follows
  Densifier                                  sqft       0.35      0.40  follows
  Polish 200/400/800                         sqft       2.80      0.45  follows
  Stain Guard                                sqft       0.35      0.45  follows
  Saw-cut Joints                             lf         1.50      0.10

# Painting  #059669

## Interior Paint — Standard
Primer + 2 coats latex on prepared surface
IP1  Interior Paint  sqft
  Surface Prep                               sqft       0.25      0.05  follows
  Primer Coat                                sqft       0.35      0.15  waste 5, follows
  Top Coat (1)                               sqft       0.40      0.20  waste 5, follows
  Top Coat (2)                               sqft       0.35      0.20  waste 5, follows
  Touch-up                                   ls            0    150.00

## Exterior Paint — Standard
Exterior latex / acrylic system
EP1  Exterior Paint  sqft
  Power Wash / Prep                          sqft       0.35      0.05  follows
  Caulk / Patch                              sqft       0.30      0.12
  Primer (acrylic)                           sqft       0.45      0.22  waste 5, follows
  Top Coat (1)                               sqft       0.50      0.28  waste 5, follows
  Top Coat (2)                               sqft       0.45      0.28  waste 5, follows

## Floor Coating — Epoxy
Two-component epoxy floor coating
EF1  Epoxy Floor  sqft
  Floor Prep / Diamond Grind                 sqft       1.20      0.15  follows
  Primer Coat                                sqft       0.60      0.55  waste 5, follows
  Epoxy Coat                                 sqft       1.30      1.40  waste 5, follows
  Topcoat / Sealer                           sqft       0.80      0.95  waste 5, follows

# Painting  #ec4899

## Painting — Residential Interior
Interior residential painting: prime, 2 coats finish walls, trim, ceiling
PA1  Walls & Ceilings  sqft
  Surface Prep (fill / sand)                 sqft       0.25      0.10  follows
  Prime Coat                                 sqft       0.28      0.12  follows
  Paint (2 coats)                            sqft       0.65      0.25  waste 10, follows
  Ceiling (separate)                         sqft       0.45      0.18
PA2  Trim & Doors  lf
  Baseboard & Casing Paint                   lf         1.10      0.15
  Interior Door (both sides)                 ea        85.00     15.00
PA3  Equipment  ls
  Sprayer / Roller                           ls            0         0  group "Equipment"
  Drop Sheets / Masking                      ls            0         0  group "Equipment"

## Painting — Commercial Interior
Commercial interior painting including high-ceilings, epoxy floor, specialty coatings
PC1  Walls & Ceilings  sqft
  Surface Prep / Skim Coat                   sqft       0.40      0.12  follows
  Prime                                      sqft       0.30      0.14  follows
  Eggshell / Semi-gloss (2x)                 sqft       0.75      0.30  waste 10, follows
PC2  Specialty Coatings  sqft
  Epoxy Floor Coating                        sqft       2.20      1.60
  Elastomeric Exterior                       sqft       1.10      0.75
  Fire-Retardant Paint                       sqft       1.60      1.80
PC3  Equipment  ls
  Sprayer (airless)                          day           0         0  group "Equipment", untaxed
  Scaffolding (interior)                     month         0         0  group "Equipment", untaxed
`;
