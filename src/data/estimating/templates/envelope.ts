/** Lines: name, unit, labour and material per unit, remarks. `notation.ts` says what the remarks mean. */
export const envelope = `
# Cladding  #1e3a5f

## ACM Wall — Standard
Aluminum Composite panel rainscreen — flat format, no subcategories
W1  ACM Wall  sqft
  ACM Panels (4mm PVDF)            sqft      12.00     18.00  waste 8, follows
  Paint / Finish (PVDF)            sqft          0      1.50  waste 5, follows
  Touch-up Paint                   ls       150.00    100.00
  Z-Girts (1-5/8in)                sqft       1.80      1.60  waste 5, follows
  Hat Channel                      sqft       1.20      0.95  waste 5, follows
  Clip Angles / Brackets           ea         2.50      2.80
  Screws — Clip to Structure       ea         0.35      0.25
  Screws — Z-Girt to Clip          ea         0.25      0.15
  Screws — Panel to Z-Girt         ea         0.25      0.20
  Rivets                           ea         0.15      0.10
  Insulation (CI MW 3in)           sqft       0.90      2.10  waste 5, follows
  Insulation Pins                  ea         0.15      0.20
  Air / Vapour Barrier             sqft       1.10      1.20  waste 10, follows
  Trims & Reveals                  lf         5.50      6.50
  Flashings                        lf         5.50      6.00  waste 5
  Backer Rod                       lf         0.20      0.15
  Sealant                          lf         1.40      1.10

## Aluminum Plate — Standard
Aluminum plate panel with sub-framing
AP1  Aluminum Plate  sqft
  Aluminum Plate (0.063in)         sqft      14.00     19.00  waste 10, follows
  PVDF Paint Finish                sqft          0      2.50  waste 5, follows
  Z-Girts                          sqft       1.80      1.60  waste 5, follows
  Clip Angles                      ea         2.50      2.80
  Insulation (CI MW 3in)           sqft       0.90      2.10  waste 5, follows
  Air / Vapour Barrier             sqft       1.10      1.20  waste 10, follows
  Flashings & Trims                lf         5.50      6.50
  Sealant                          lf         1.40      1.10

## EIFS Wall — Standard
EIFS insulation + finish system (multi-assembly)
E1  EIFS (Insulation & Finish)  sqft
  EPS Insulation Board             sqft       1.20      1.35  waste 8, follows
  Mineral Wool (alt)               sqft       1.40      2.60  waste 8
  Adhesive / Mech Fast.            sqft       0.60      0.55  waste 5, follows
  Base Coat & Mesh                 sqft       2.20      0.95  waste 5, follows
  Primer Coat                      sqft       0.35      0.20  waste 5, follows
  Finish Coat (texture)            sqft       1.80      0.85  waste 5, follows
  Air / Vapour Barrier             sqft       1.10      1.20  waste 10, follows
E2  High Impact Mesh  sqft
  High Impact Mesh (ground level)  sqft       0.90      0.85  follows
  Base Coat for High Impact Zone   sqft       1.10      0.50  follows
E3  Band & Trim  lf
  Band (horizontal reveal)         lf         6.00      3.50  follows
  Trim / Reveal                    lf         3.50      2.50
  Corner Bead / Edge Trim          lf         2.20      1.40
E4  Moulding  lf
  EPS Moulding (cornice / sill)    lf         9.00      7.50  follows
  Moulding Adhesive & Mesh Wrap    lf         3.50      1.20  follows
  Window Sill Moulding             lf        10.00      8.50
E5  Starter & Control Joints  lf
  Starter Track (base)             lf         1.80      1.60  follows, pieces 8
  Control Joint (vertical)         lf         2.60      2.20  pieces 8
  Expansion Joint (horizontal)     lf         3.20      3.80  pieces 8
  Backer Rod                       lf         0.20      0.15
  Sealant at Joints                lf         1.40      1.10
E6  Metal Flashing  lf
  Head Flashing                    lf         5.50      5.00  follows, pieces 10
  Sill Flashing                    lf         5.50      5.00  pieces 10
  Drip Edge                        lf         2.20      1.80  pieces 10
  Through-Wall Flashing            lf         7.00      6.50  pieces 10
E7  Sealant  lf
  Window / Door Perimeter Sealant  lf         1.60      1.20  follows
  Penetration Sealant              lf         2.20      1.30

## Stucco Wall — 3-Coat
Traditional 3-coat stucco system on metal lath
ST1  Stucco Wall  sqft
  Building Wrap                    sqft       0.25      0.20  waste 10, follows, group "Substrate & System"
  Metal Lath                       sqft       0.85      0.75  waste 8, follows, group "Substrate & System"
  Scratch Coat                     sqft       1.60      0.55  waste 5, follows, group "3-Coat System"
  Brown Coat                       sqft       1.60      0.55  waste 5, follows, group "3-Coat System"
  Finish Coat                      sqft       2.20      0.95  waste 5, follows, group "3-Coat System"
  Control Joints                   lf         2.40      1.60  group "Trims & Sealants"
  Corner Bead                      lf         1.60      0.90  group "Trims & Sealants"
  Expansion Joints                 lf         2.80      2.40  group "Trims & Sealants"
  Sealant at Penetrations          lf         2.20      1.30  group "Sealant"

## Parging — Standard
Cement parging on concrete or block substrate
PG1  Parging  sqft
  Bonding Agent / Primer           sqft       0.35      0.25  waste 5, follows
  Lath (where required)            sqft       0.85      0.75  waste 8
  Parging (Scratch + Brown)        sqft       3.20      0.95  waste 5, follows
  Tooling / Texture Finish         sqft       0.80      0.10  follows

## Stone Veneer — Standard
Adhered manufactured stone veneer
SV1  Stone Veneer  sqft
  Building Wrap                    sqft       0.25      0.20  waste 10, follows, group "Substrate & System"
  Metal Lath                       sqft       0.85      0.75  waste 8, follows, group "Substrate & System"
  Scratch Coat                     sqft       1.60      0.55  waste 5, follows, group "Substrate & System"
  Stone Veneer Panels              sqft      12.00      9.50  waste 8, follows, group "Panels & Finish"
  Mortar / Adhesive                sqft       1.20      0.85  waste 8, follows, group "Panels & Finish"
  Corner Pieces                    lf         9.00     14.00  group "Panels & Finish"
  Flashings                        lf         5.50      6.00  group "Trims & Sealants"
  Sealant                          lf         1.40      1.10  group "Sealant"

## Metal Siding — Standard
Horizontal or vertical pre-finished metal siding
MS1  Metal Siding  sqft
  Metal Siding Panels              sqft       4.80      5.50  waste 8, follows, group "Panels & Finish"
  Z-girts                          sqft       1.60      1.40  waste 5, follows, group "Sub-framing"
  Hat Channel                      sqft       1.20      0.95  waste 5, follows, group "Sub-framing"
  Insulation (CI MW 3in)           sqft       0.90      2.10  waste 5, follows, group "Insulation & Barrier"
  Air / Vapour Barrier             sqft       1.10      1.20  waste 10, follows, group "Insulation & Barrier"
  Trim & Accessories               ls       600.00    850.00  group "Trims & Sealants"
  Flashings                        lf         5.50      6.00  group "Trims & Sealants"
  Sealant at Joints                lf         1.40      1.10  group "Sealant"

## Fiber Cement — Hardie Plank
Fiber cement plank siding
FC1  Fiber Cement Siding  sqft
  Fiber Cement Board               sqft       4.20      2.60  waste 10, follows, group "Panels & Finish"
  Paint (if unfinished)            sqft       0.90      0.40  waste 5, follows, group "Panels & Finish"
  Furring / Strapping              sqft       0.80      0.45  waste 8, follows, group "Sub-framing"
  Air / Vapour Barrier             sqft       1.10      1.20  waste 10, follows, group "Insulation & Barrier"
  Trim & Accessories               ls       500.00    650.00  group "Trims & Sealants"
  Flashings                        lf         5.50      6.00  group "Trims & Sealants"
  Sealant at Joints                lf         1.40      1.10  group "Sealant"

# Sealants  #b45309

## Window & Door Perimeter
Polyurethane sealant at window and door perimeters
WS1  Perimeter Sealant  lf
  Window Perimeter Sealant         lf         1.60      1.20  follows
  Door Perimeter Sealant           lf         1.60      1.20
  Louver / Vent Perimeter          lf         1.60      1.20
  Backer Rod                       lf         0.20      0.15
  Bond Breaker Tape                lf         0.25      0.20
  Substrate Primer                 lf         0.20      0.15

## Wall Joint Sealant — Standard
Field, control and expansion joint sealants
WJ1  Wall Joint Sealant  lf
  Field Joint Sealant              lf         1.80      1.30  follows
  Floor Line Joint                 lf         1.80      1.30
  Control Joint Sealant            lf         1.80      1.30
  Expansion Joint Sealant          lf         2.60      2.20
  Backer Rod                       lf         0.20      0.15
  Substrate Primer                 lf         0.20      0.15

## Specialty Sealant
Fire-stop, structural silicone, below-grade
SP1  Specialty Sealant  lf
  Fire-Stop Sealant                lf         4.50      3.80  follows
  Structural Silicone              lf         3.50      3.20
  Below-Grade Sealant              lf         3.00      2.40

# Waterproofing  #0891b2

## Below-Grade Waterproofing
Self-adhered membrane + drainage board
WP1  Below-Grade WP  sqft
  Substrate Primer                 sqft       0.35      0.30  waste 5, follows
  WP Membrane (self-adh.)          sqft       1.80      1.65  waste 8, follows
  Drainage Board (Delta)           sqft       0.60      0.95  waste 5, follows
  Termination Bar                  lf         1.60      1.80
  Sealant at Termination           lf         1.60      1.30
  Protection Course                sqft       0.45      0.60  waste 8, follows

# Insulation  #0891b2

## Spray Foam — Closed Cell
2 lb closed-cell spray foam
SF1  Spray Foam (CCSF)  sqft
  Substrate Prep                   sqft       0.20      0.05  follows
  Masking / Protection             ls       250.00    120.00
  Closed-Cell Foam (2lb)           sqft       1.60      2.60  waste 5, follows

## Spray Foam — Open Cell
0.5 lb open-cell spray foam
SF2  Spray Foam (OCSF)  sqft
  Substrate Prep                   sqft       0.20      0.05  follows
  Masking / Protection             ls       250.00    120.00
  Open-Cell Foam (0.5lb)           sqft       1.10      1.10  waste 5, follows

## Batt + Vapour Barrier
Fibreglass batt + 6 mil poly vapour barrier
BI1  Batt Insulation  sqft
  Insulation (Batt R-22)           sqft       0.50      1.40  waste 5, follows
  Vapour Barrier                   sqft       0.20      0.15  waste 8, follows
  Acoustical Sealant               lf         0.30      0.20
  Tuck Tape                        ls            0     45.00

# Roofing  #0e7490

## Modified Bitumen — 2-Ply
2-ply SBS modified bitumen on rigid insulation
MB1  Modbit Roof  sqft
  Vapour Barrier                   sqft       0.40      0.40  waste 5, follows
  Rigid Insulation 4in             sqft       0.80      2.30  waste 5, follows
  Cover Board                      sqft       0.50      0.85  waste 5, follows
  Base Sheet (SBS)                 sqft       1.20      1.10  waste 5, follows
  Cap Sheet (SBS)                  sqft       1.30      1.85  waste 5, follows
  Flashings                        lf         6.50      8.50
  Edge Metal                       lf         2.50      4.20
  Roof Drains                      ea       220.00    380.00
  Roof Hoist / Material Lift       month         0   1800.00  group "Equipment"
  Boom Lift (rental)               week          0    950.00  group "Equipment"
  Torch / Kettles                  ls            0    650.00  group "Equipment"
  Power Tools / Consumables        ls            0    350.00  group "Equipment"

## TPO Single-Ply — Standard
Mechanically fastened TPO membrane
TPO1  TPO Roof  sqft
  Vapour Barrier                   sqft       0.40      0.40  waste 5, follows
  Rigid Insulation 4in             sqft       0.80      2.30  waste 5, follows
  Cover Board                      sqft       0.50      0.85  waste 5, follows
  TPO Membrane (60 mil)            sqft       1.40      1.60  waste 8, follows
  Mechanical Fasteners             sqft       0.20      0.35  follows
  Flashings                        lf         6.50      8.50
  Edge Metal                       lf         2.50      4.20
  Roof Hoist / Material Lift       month         0   1800.00  group "Equipment"
  Boom Lift (rental)               week          0    950.00  group "Equipment"
  Power Tools / Consumables        ls            0    350.00  group "Equipment"

## EPDM — Adhered
Fully adhered EPDM rubber membrane
EP1  EPDM Roof  sqft
  Rigid Insulation 4in             sqft       0.80      2.30  waste 5, follows
  Cover Board                      sqft       0.50      0.85  waste 5, follows
  EPDM (60 mil)                    sqft       1.50      1.70  waste 8, follows
  Bonding Adhesive                 sqft       0.35      0.55  follows
  Splice Tape                      lf         0.60      0.90
  Flashings                        lf         6.50      8.50
  Roof Hoist / Material Lift       month         0   1800.00  group "Equipment"
  Boom Lift (rental)               week          0    950.00  group "Equipment"
  Power Tools / Consumables        ls            0    350.00  group "Equipment"

## Asphalt Shingle — Sloped
Architectural shingle on starter and underlayment
SH1  Shingle Roof  sqft
  Ice & Water Shield               sqft       0.35      0.95  waste 8
  Synthetic Underlayment           sqft       0.18      0.20  waste 8, follows
  Starter Strip                    lf         0.60      0.80
  Architectural Shingles           sqft       1.60      1.45  waste 10, follows
  Hip & Ridge                      lf         1.80      2.40
  Roof Vents                       ea        65.00     85.00
  Drip Edge                        lf         1.20      1.30
  Roof Hoist / Material Lift       month         0   1800.00  group "Equipment"
  Air Compressor / Nailer          month         0    450.00  group "Equipment"
  Power Tools / Consumables        ls            0    250.00  group "Equipment"

## Standing Seam Metal
Pre-finished standing seam metal panel
SS1  Standing Seam  sqft
  Underlayment                     sqft       0.25      0.35  waste 8, follows
  Standing Seam Panels             sqft       6.50      7.50  waste 8, follows
  Clip & Fastener                  sqft       0.60      0.70  follows
  Flashings                        lf         6.50      8.50
  Ridge Cap                        lf         5.50      9.00
  Roof Hoist / Material Lift       month         0   1800.00  group "Equipment"
  Seamer Machine (rental)          week          0    650.00  group "Equipment"
  Power Tools / Consumables        ls            0    350.00  group "Equipment"

# Glazing  #0891b2

## Aluminum Storefront
Stick-built aluminum storefront with thermally broken frame
SF1  Storefront  sqft
  Aluminum Frame (TB)              lf        22.00     48.00  waste 5
  IGU 1in Low-E                    sqft       8.50     22.00  waste 8, follows
  Door (single)                    ea       350.00   1200.00
  Hardware Set                     ea       180.00    650.00
  Sealant                          lf         1.40      1.10

## Curtain Wall — Stick-Built
Aluminum curtain wall with thermally broken stick system
CW1  Curtain Wall  sqft
  Mullions / Verticals             lf        32.00     65.00  waste 5
  Transoms / Horizontals           lf        28.00     55.00  waste 5
  IGU 1in Low-E                    sqft      10.00     26.00  waste 8, follows
  Spandrel Panel                   sqft      12.00     32.00
  Pressure Plates                  lf         3.00      6.50
  Cap Plates                       lf         2.50      7.50
  Sealant                          lf         1.80      1.40

## Punched Window
Operable / fixed punched windows
PW1  Punched Window  ea
  Window Unit                      ea            0    850.00  follows
  Installation                     ea       220.00         0  follows
  Backer Rod                       lf         0.20      0.15
  Sealant                          lf         1.40      1.10
  Window Capping                   lf         6.50      8.50
`;
