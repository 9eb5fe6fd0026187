/** Headings: category and scope. Lines: name, unit, labour and material per unit, search keywords. */
export const siteAndStructure = `
Earthworks  Civil
  Site Clearing & Grubbing           sqft      0.35         0  clearing,grubbing,site
  Sheeting & Shoring (temporary)     sqft      6.50      4.20  shoring,sheeting,temporary,excavation
  Granular A Base (150mm)            sqft      0.45      0.75  granular,base,gravel
  Granular B Sub-base (300mm)        sqft      0.55      1.10  granular,sub-base,gravel
  Geotextile Fabric                  sqft      0.15      0.25  geotextile,fabric,filter
  Topsoil Strip & Stockpile          cy        6.00         0  topsoil,strip,stockpile
  Bulk Excavation                    cy        9.50         0  excavation,bulk,digging
  Trench Excavation                  cy       16.00         0  excavation,trench,digging
  Rock Excavation (blasting)         cy       48.00     12.00  excavation,rock,blasting
  Backfill & Compact (imported)      cy       14.00     32.00  backfill,compaction,imported,fill
  Backfill & Compact (on-site)       cy       11.00         0  backfill,compaction,on-site
  Dewatering (pump & disposal)       day     280.00    120.00  dewatering,pump,disposal

Civil  Civil
  Asphalt Paving 50mm (HL3)          sqft      0.85      1.95  asphalt,paving,HL3
  Asphalt Paving 90mm (HL8+HL3)      sqft      1.35      3.40  asphalt,paving,HL8,HL3
  Concrete Sidewalk 100mm            sqft      5.50      4.80  sidewalk,concrete,walkway
  Landscaping — Sod                  sqft      0.45      0.60  landscaping,sod,grass
  Landscaping — Seed & Mulch         sqft      0.12      0.18  landscaping,seed,mulch,grass
  Paving Stone / Interlock           sqft      7.50      6.50  paving stone,interlock,pavers
  Retaining Wall (precast block)     sqft     16.00     22.00  retaining wall,block,segmental
  Concrete Curb & Gutter             lf       16.00     14.00  curb,gutter,concrete
  Precast Concrete Curb              lf        9.00     16.00  curb,precast,concrete
  Storm Pipe 300mm HDPE              lf       28.00     26.00  storm,sewer,pipe,HDPE
  Storm Pipe 450mm HDPE              lf       36.00     44.00  storm,sewer,pipe,HDPE
  Sanitary Sewer 200mm PVC           lf       26.00     16.00  sanitary,sewer,pipe,PVC
  Watermain 150mm Ductile Iron       lf       32.00     38.00  watermain,ductile iron,pipe
  Chain Link Fence 1800mm            lf       14.00     18.00  fence,chain link,perimeter
  Wood Privacy Fence 1800mm          lf       16.00     24.00  fence,wood,privacy
  Line Marking (parking lot)         lf        0.35      0.25  line marking,parking,paint
  Catch Basin (standard)             ea      950.00   1800.00  catch basin,storm,drainage
  Sanitary Manhole (1200mm dia)      ea     1800.00   2200.00  manhole,sanitary,1200mm
  Fire Hydrant Assembly              ea     1200.00   2600.00  hydrant,fire,watermain

Demolition  Demolition
  Selective Interior Demolition      sqft      4.50         0  demolition,selective,interior
  Concrete Slab Demolition           sqft      6.50         0  demolition,concrete,slab
  Masonry Wall Demolition            sqft      5.50         0  demolition,masonry,wall
  Drywall Removal                    sqft      1.40         0  demolition,drywall,removal
  Roofing Tear-off (single ply)      sqft      1.80         0  roofing,tear-off,removal
  Asphalt Removal & Disposal         sqft      1.10      0.45  asphalt,removal,disposal
  Hazmat Abatement (asbestos)        sqft     12.00      3.50  asbestos,abatement,hazmat
  Debris Haul-away (bin rental)      ls           0    650.00  debris,haul,bin,disposal

Concrete  Cast-in-Place
  Concrete Supply 25 MPa (readymix)  cy           0    235.00  concrete,25MPa,readymix
  Concrete Supply 30 MPa             cy           0    245.00  concrete,30MPa,readymix
  Concrete Supply 35 MPa             cy           0    258.00  concrete,35MPa,readymix
  Concrete Placing (pump)            cy       48.00         0  concrete,placing,pump
  Shotcrete Application              cy      180.00    290.00  shotcrete,sprayed,concrete
  Concrete Finishing (slab)          sqft      1.20         0  concrete,finishing,slab
  Concrete Trowel Finish (power)     sqft      0.95         0  concrete,trowel,finish,slab
  Concrete Curing Compound           sqft      0.15      0.30  concrete,curing,compound

Concrete  Slab on Grade
  Slab-on-Grade 100mm                sqft      3.50      4.20  slab on grade,100mm,concrete
  Slab-on-Grade 150mm                sqft      4.20      5.90  slab on grade,150mm,concrete

Concrete  Precast
  Concrete Stair (precast)           ea      350.00    800.00  precast,stair,concrete

Formwork  Concrete
  Forming & Stripping (wall)         sqft      7.50      1.90  formwork,wall,concrete
  Forming & Stripping (column)       sqft      9.50      2.20  formwork,column,concrete
  Forming & Stripping (slab soffit)  sqft      6.80      2.10  formwork,slab,soffit,concrete
  Forming — Footing                  sqft      5.20      1.60  formwork,footing,concrete

Rebar  Concrete
  Rebar 10M                          lf        0.70      0.45  rebar,10M,reinforcing
  Rebar 15M                          lf        0.95      0.85  rebar,15M,reinforcing
  Rebar 20M                          lf        1.40      1.30  rebar,20M,reinforcing
  Rebar 25M                          lf        2.00      2.00  rebar,25M,reinforcing
  Epoxy-coated Rebar 15M             lf        1.05      1.35  rebar,15M,epoxy,reinforcing
  Welded Wire Mesh (WWF)             sqft      0.20      0.40  mesh,WWF,reinforcing,slab

Masonry  Masonry
  Standard Brick Veneer              sqft     14.00      6.50  brick,veneer,masonry
  Modular Brick (full thickness)     sqft     17.00      8.50  brick,modular,masonry
  Concrete Block 200mm (CMU)         sqft      9.50      5.20  block,CMU,200mm,masonry
  Concrete Block 150mm (CMU)         sqft      8.80      4.60  block,CMU,150mm,masonry
  Reinforced Masonry (grouted)       sqft     13.00      8.20  masonry,reinforced,grouted,block
  Stone Veneer (natural)             sqft     22.00     35.00  stone,veneer,natural,masonry
  Stone Veneer (manufactured)        sqft     14.00     12.00  stone,veneer,manufactured,masonry
  Masonry Tuckpointing               sqft      8.50      0.80  tuckpointing,repointing,mortar
  Masonry Cleaning (acid wash)       sqft      1.80      0.25  masonry,cleaning,acid wash
  Masonry Lintel (precast)           lf       14.00     28.00  lintel,precast,masonry
  Brick Sill (precast)               lf       11.00     19.00  sill,precast,masonry
  Masonry Coping (precast)           lf       14.00     26.00  coping,precast,parapet

Structural Steel  Structural
  Wide Flange Beam (W200)            lf       24.00     46.00  beam,wide flange,W200,steel
  Wide Flange Beam (W310)            lf       32.00     78.00  beam,wide flange,W310,steel
  HSS Column 152×152                 lf       26.00     62.00  column,HSS,steel
  Hollow Structural Section (HSS)    lf       22.00     48.00  HSS,hollow section,steel
  Steel Joist (open web)             lf       14.00     26.00  joist,open web,steel
  Miscellaneous Steel (angles)       lf       12.00     14.00  angle,miscellaneous,steel
  Steel Deck (22ga composite)        sqft      1.40      3.40  deck,composite,22ga,steel
  Steel Deck (18ga roof)             sqft      1.60      4.60  deck,roof,18ga,steel
  Steel Painting (primer)            sqft      0.85      0.45  primer,painting,steel
  Steel Connection (bolted)          ea       65.00     48.00  connection,bolted,steel
  Steel Base Plate                   ea       85.00    140.00  base plate,column,steel
  Structural Steel Erection          ton     980.00         0  erection,structural,steel

Framing  Framing
  Wood Framing 2×4 @ 16"             lf        1.80      0.95  wood,framing,2x4,stud
  Wood Framing 2×6 @ 16"             lf        2.10      1.45  wood,framing,2x6,stud
  Wood Framing 2×8 Joist             lf        2.20      1.95  wood,joist,2x8,framing
  Wood Framing 2×10 Joist            lf        2.40      2.60  wood,joist,2x10,framing
  LVL Beam 3-1/2"×9-1/2"             lf        7.50     14.00  LVL,beam,engineered wood
  LVL Beam 3-1/2"×11-7/8"            lf        8.50     18.00  LVL,beam,engineered wood
  Glulam Beam 130×304                lf       18.00     45.00  glulam,beam,timber
  TJI I-Joist 11-7/8"                lf        2.60      4.80  joist,I-joist,engineered wood
  Wood Furring Strip 1×3             lf        0.75      0.45  furring,strapping,wood,1x3
  Metal Z-Bar Furring                lf        1.60      1.50  furring,Z-bar,metal
  Steel Stud 3-5/8" 20ga             lf        1.80      1.40  steel stud,framing,20ga
  Steel Stud 6" 20ga                 lf        2.20      2.30  steel stud,framing,6 inch,20ga
  Steel Track (floor/ceiling)        lf        1.30      1.20  track,steel stud,framing
  Blocking (misc. wood)              lf        1.50      0.95  blocking,backing,wood
  OSB Sheathing 5/8"                 sqft      0.75      0.95  OSB,sheathing,plywood
  Plywood Sheathing 3/4" (T&G)       sqft      0.85      1.65  plywood,sheathing,subfloor
`;
