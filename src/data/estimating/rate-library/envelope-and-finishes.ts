/** Headings: category and scope. Lines: name, unit, labour and material per unit, search keywords. */
export const envelopeAndFinishes = `
Cladding  ACM
  ACM Panel — Supply                           sqft         0     22.00  ACM,panel,supply,aluminum
  ACM Panel — Install                          sqft     12.00         0  ACM,panel,install,cladding
  ACM Soffit Panel                             sqft     14.00     20.00  ACM,soffit,panel
  ACM Reveal Joint (extrusion)                 lf        3.50      4.50  ACM,reveal,joint,extrusion
  ACM Corner Trim                              lf        5.50      7.50  ACM,corner,trim

Cladding  Fiber Cement
  Fiber Cement Board (Hardie)                  sqft      4.80      3.20  fiber cement,siding,board

Cladding  EIFS
  EIFS (3-coat stucco system)                  sqft      8.50      4.50  EIFS,stucco,exterior
  EIFS Base Coat & Mesh                        sqft      2.60      1.20  EIFS,base coat,mesh
  EIFS Finish Coat (silicone)                  sqft      2.10      1.10  EIFS,finish coat,silicone

Cladding  Metal Siding
  Metal Panel (concealed fix)                  sqft      9.50     14.00  metal panel,concealed,cladding
  Metal Standing Seam Panel                    sqft      8.50     12.00  metal,standing seam,cladding

Cladding  Rainscreen
  Terracotta Rainscreen Panel                  sqft     22.00     65.00  terracotta,rainscreen,panel

Cladding  Precast
  Precast Concrete Panel (supply)              sqft         0     48.00  precast,panel,supply,concrete
  Precast Concrete Panel (install)             sqft     16.00         0  precast,panel,install,concrete

Cladding  Vinyl
  Vinyl Siding                                 sqft      2.60      1.90  vinyl,siding,residential

Cladding  Wood Siding
  Cedar Siding (tongue & groove)               sqft      5.50      8.50  cedar,siding,wood

Cladding  Sub-frame
  Cladding Sub-frame (Zed rail)                sqft      3.20      2.90  sub-frame,zed rail,girt

Cladding  Sealants
  Sealant & Caulking (ext.)                    lf        3.20      1.30  sealant,caulking,exterior

Cladding  Soffit
  Soffit Ventilation Strip                     lf        2.20      1.80  soffit,vent,strip

Waterproofing  Cladding
  Self-Adhered Air Barrier (SAM)               sqft      1.40      1.80  air barrier,SAM,membrane
  Fluid-Applied Air Barrier                    sqft      1.20      1.90  air barrier,fluid applied,membrane
  Elastomeric Coating                          sqft      1.30      0.95  coating,elastomeric,exterior
  Expansion Joint (ext. wall)                  lf        8.00     12.00  expansion joint,exterior,wall

Waterproofing  Concrete
  Below-Grade Waterproofing (sheet)            sqft      2.10      2.40  waterproofing,below grade,sheet
  Below-Grade Waterproofing (fluid)            sqft      1.90      2.20  waterproofing,below grade,fluid
  Drainage Board (dimple mat)                  sqft      0.70      0.95  drainage board,dimple mat,foundation
  Crystalline Waterproofing (slab)             sqft      0.90      1.60  waterproofing,crystalline,slab
  Blindside Waterproofing                      sqft      3.20      4.40  waterproofing,blindside,foundation

Waterproofing  Roofing
  Plaza Deck Waterproofing (traffic)           sqft      4.50      5.50  waterproofing,plaza deck,traffic

Insulation  Framing
  Batt Insulation R-14 (3-1/2")                sqft      0.45      0.75  batt,insulation,R14
  Batt Insulation R-20 (5-1/2")                sqft      0.50      1.05  batt,insulation,R20
  Batt Insulation R-28 (7-1/4")                sqft      0.55      1.45  batt,insulation,R28
  Spray Foam (open-cell, 3.5")                 sqft      1.15      1.20  spray foam,open cell,insulation
  Spray Foam (closed-cell, 2")                 sqft      1.25      1.95  spray foam,closed cell,insulation
  Cellulose Blown Insulation R-40              sqft      0.75      0.90  cellulose,blown,attic,R40

Insulation  Cladding
  Rigid EPS Board (R-10, 2")                   sqft      0.65      1.10  rigid,EPS,insulation,R10
  Rigid XPS Board (R-20, 4")                   sqft      0.75      2.45  rigid,XPS,insulation,R20
  Mineral Wool (Rockwool) 4"                   sqft      0.80      2.35  mineral wool,insulation,rigid
  Insulation Fasteners (mechanical)            ea        0.35      0.30  insulation,fasteners,pins

Insulation  Roofing
  Rigid Insulation (roof, R-30)                sqft      0.60      2.80  rigid,insulation,roof,R30

Roofing  Roofing
  TPO Membrane (60mil, mechanically attached)  sqft      2.40      2.10  TPO,membrane,single ply
  TPO Membrane (60mil, adhered)                sqft      2.80      2.40  TPO,membrane,adhered
  EPDM Membrane (60mil)                        sqft      2.60      2.20  EPDM,membrane,rubber
  Modified Bitumen (torch-on)                  sqft      3.20      3.10  modified bitumen,torch-on,SBS
  Asphalt Shingle (30yr)                       sqft      1.90      1.60  shingle,asphalt,sloped
  Metal Standing Seam Roof                     sqft      6.50      8.50  metal roof,standing seam
  Metal Corrugated Roof Panel                  sqft      3.80      4.60  metal roof,corrugated,panel
  Roof Insulation (polyiso, 3")                sqft      0.70      2.10  polyiso,insulation,roof
  Green Roof Growing Media (150mm)             sqft      2.80      4.50  green roof,growing media
  Roof Crickets & Saddles                      ea      180.00    140.00  cricket,saddle,drainage
  Roof Drain Assembly                          ea      240.00    380.00  roof drain,drainage,plumbing
  Overflow Scupper                             ea      180.00    220.00  scupper,overflow,drainage
  Roof Hatch (900×900)                         ea      420.00   1250.00  roof hatch,access,ladder
  Skylight (fixed, 1200×1200)                  ea      680.00   2200.00  skylight,fixed,1200
  Roof Edge (fascia metal)                     lf        3.50      4.80  edge metal,fascia,flashing
  Flashing — Base (sheet metal)                lf        6.50      7.50  flashing,base,sheet metal
  Flashing — Counter (stone)                   lf        9.50      8.50  flashing,counter,stone

Windows & Glazing  Windows
  Aluminum Window (fixed, triple)              sqft     14.00     72.00  aluminum,window,fixed,triple
  Aluminum Window (operable, dbl)              sqft     18.00     80.00  aluminum,window,operable,double
  Curtain Wall System (supply)                 sqft         0     85.00  curtain wall,supply,glazing
  Curtain Wall System (install)                sqft     32.00         0  curtain wall,install,glazing
  Storefront Glazing System                    sqft     18.00     48.00  storefront,glazing,aluminum
  Spandrel Glass (supply)                      sqft         0     28.00  spandrel,glass,supply
  Structural Silicone Glazing                  sqft     14.00     32.00  structural silicone,glazing
  Window Screen                                sqft      1.50      4.50  window,screen,insect
  Window Sill (aluminum)                       lf        6.50     12.00  window,sill,aluminum
  Sealant (perimeter glazing)                  lf        1.80      1.20  sealant,glazing,perimeter

Doors  Doors
  Hollow Metal Door 900×2100                   ea      140.00    520.00  door,hollow metal,steel
  Hollow Metal Frame 900×2100                  ea      150.00    320.00  frame,hollow metal,steel
  Solid Core Wood Door                         ea      130.00    420.00  door,wood,solid core
  Aluminum Storefront Door                     ea      380.00   1850.00  door,storefront,aluminum
  Automatic Sliding Door                       ea      680.00   4500.00  automatic,sliding,door
  Overhead Coiling Door 3600×3000              ea      780.00   3200.00  overhead door,coiling,shutter
  Overhead Coiling Door 4800×4200              ea      950.00   4100.00  overhead door,coiling,shutter
  Fire Door (90min rating)                     ea      180.00    980.00  door,fire rated,90min
  Door Hardware (commercial)                   ea      140.00    480.00  hardware,lockset,hinges
  Panic Bar & Exit Device                      ea      120.00    640.00  panic bar,exit device,hardware
  Door Closer (surface mounted)                ea       65.00    220.00  closer,door,hardware

Drywall  Drywall
  Drywall 1/2" Supply & Install                sqft      1.50      0.65  drywall,1/2,supply,install
  Drywall 5/8" Supply & Install                sqft      1.60      0.85  drywall,5/8,supply,install
  Fire-Rated Drywall (Type X)                  sqft      1.65      0.90  drywall,type X,fire rated
  Moisture-Resistant Drywall                   sqft      1.60      0.95  drywall,moisture resistant,greenboard
  Cement Board (Durock) 1/2"                   sqft      1.75      1.45  cement board,tile backer,1/2
  Taping Level 4 Finish                        sqft      0.95      0.20  taping,level 4,finishing
  Taping Level 5 (skim coat)                   sqft      1.55      0.35  taping,level 5,skim coat
  Acoustic Drywall (SoundStop)                 sqft      1.80      1.65  acoustic,drywall,soundstop
  Drywall Ceiling (suspended)                  sqft      2.10      1.15  ceiling,drywall,suspended
  Corner Bead (metal)                          lf        0.60      0.45  corner bead,metal,drywall
  Resilient Channel (RC-1)                     lf        0.70      0.55  resilient channel,RC-1,acoustic

Ceilings  Drywall
  T-Bar Grid System                            sqft      1.80      1.60  T-bar,grid,ceiling
  Acoustic Tile 600×600                        sqft      0.95      1.90  acoustic tile,ceiling,600x600
  Gypsum Tile 600×1200                         sqft      1.05      2.20  gypsum tile,ceiling,600x1200
  Linear Metal Ceiling (open)                  sqft      4.50     18.00  linear metal,ceiling,open

Flooring  Flooring
  Ceramic Tile (12"×12")                       sqft      6.50      4.20  ceramic,tile,floor
  Ceramic Tile (24"×24")                       sqft      7.50      5.80  ceramic,tile,large
  Porcelain Tile (large format)                sqft      8.50      7.80  porcelain,tile,large format
  Tile Setting (Schluter)                      sqft      1.40      1.90  tile,membrane,uncoupling
  Hardwood Flooring (engineered)               sqft      3.60      7.20  hardwood,engineered,flooring
  Hardwood Flooring (solid)                    sqft      4.80      8.80  hardwood,solid,flooring
  LVT Luxury Vinyl Tile                        sqft      1.90      3.60  LVT,vinyl tile,flooring
  LVP Luxury Vinyl Plank                       sqft      1.80      3.40  LVP,vinyl plank,flooring
  Carpet — Commercial Grade                    sqft      1.10      3.20  carpet,commercial,flooring
  Carpet Tile 500×500                          sqft      1.20      3.80  carpet tile,500x500,flooring
  Epoxy Flooring (2-coat, 0.5mm)               sqft      2.20      1.80  epoxy,flooring,coating
  Epoxy Flooring (broadcast, 3mm)              sqft      4.20      3.90  epoxy,broadcast,flooring
  Polished Concrete (3-stage)                  sqft      4.50      0.90  polished concrete,grinding,flooring
  Rubber Flooring (vulcanized)                 sqft      2.40      7.50  rubber,flooring,gym
  Self-Levelling Compound (15mm)               sqft      1.40      2.30  self-levelling,underlayment,floor prep
  Transitions & Reducers                       lf        4.50      5.50  transition,reducer,flooring
  Stair Nosing (aluminum)                      lf        6.00     14.00  stair nosing,aluminum,flooring

Painting  Painting
  Interior Paint — Walls (2-coat)              sqft      0.85      0.30  paint,interior,walls
  Interior Paint — Ceiling                     sqft      0.75      0.28  paint,interior,ceiling
  Interior Paint (Level 5 prep)                sqft      1.25      0.38  paint,level 5,interior
  Epoxy Paint (floor)                          sqft      1.40      1.30  epoxy,paint,floor
  Exterior Paint — Masonry                     sqft      1.05      0.48  paint,exterior,masonry
  Exterior Paint — Wood                        sqft      1.20      0.45  paint,exterior,wood
  Intumescent Paint (1hr fire)                 sqft      2.80      4.50  intumescent,fire rating,1hr
  Anti-Graffiti Coating                        sqft      1.10      1.60  anti-graffiti,coating,exterior
  Stain — Exterior (wood)                      sqft      0.95      0.42  stain,exterior,wood
  Waterproof Deck Coating                      sqft      1.80      2.20  deck coating,waterproof,balcony
  Interior Paint — Trim (2-coat)               lf        1.40      0.18  paint,trim,interior

Millwork  Millwork
  Base Cabinets (custom mill)                  lf       85.00    280.00  cabinets,base,custom,millwork
  Upper Cabinets (custom mill)                 lf       65.00    210.00  cabinets,upper,custom,millwork
  Casework (modular)                           lf       55.00    185.00  casework,modular,millwork
  Window Stool & Apron                         lf       12.00     16.00  window stool,apron,trim
  Baseboard 3.5"                               lf        1.80      1.70  baseboard,trim,moulding
  Crown Moulding 4.5"                          lf        3.20      2.90  crown moulding,trim,millwork
  Quartz Countertop (supply)                   sqft         0     68.00  quartz,countertop,supply
  Quartz Countertop (install)                  sqft     18.00         0  quartz,countertop,install
  Granite Countertop (supply)                  sqft         0     74.00  granite,countertop,supply
  Laminate Countertop                          sqft      9.00     24.00  laminate,countertop,millwork
  Feature Wall (wood slats)                    sqft     14.00     22.00  feature wall,wood slats,millwork
  Interior Door Frame (MDF)                    ea       95.00    120.00  door frame,MDF,interior
`;
