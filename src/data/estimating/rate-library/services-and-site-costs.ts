/** Headings: category and scope. Lines: name, unit, labour and material per unit, search keywords. */
export const servicesAndSiteCosts = `
Plumbing  Plumbing
  Plumbing Copper 1/2"                 lf        7.50      4.20  copper,pipe,1/2,water
  Plumbing Copper 3/4"                 lf        8.50      6.20  copper,pipe,3/4,water
  Plumbing Copper 1"                   lf        9.80      9.20  copper,pipe,1 inch,water
  PEX Tubing 1/2"                      lf        3.80      1.10  PEX,tubing,1/2,water
  PEX Tubing 3/4"                      lf        4.20      1.80  PEX,tubing,3/4,water
  CPVC Pipe 3/4"                       lf        5.20      2.60  CPVC,pipe,3/4,water
  Sanitary Drain 3" ABS                lf       11.00      6.50  drain,ABS,3 inch,sanitary
  Sanitary Drain 4" ABS                lf       13.00      8.80  drain,ABS,4 inch,sanitary
  Cast Iron Stack 3"                   lf       22.00     28.00  cast iron,stack,drain
  Floor Drain (standard)               ea      220.00    180.00  floor drain,drainage,plumbing
  Water Closet (commercial)            ea      320.00    680.00  toilet,water closet,commercial
  Lavatory (wall-mounted)              ea      260.00    420.00  lavatory,sink,wall-mounted
  Urinal (flush valve)                 ea      320.00    720.00  urinal,flush valve,washroom
  Mop Sink                             ea      280.00    520.00  mop sink,janitor,plumbing
  Hot Water Tank (120gal electric)     ea      380.00   1200.00  hot water,tank,120gal,electric
  Backflow Preventer                   ea      380.00    950.00  backflow,preventer,water
  Hose Bib (exterior)                  ea      120.00    110.00  hose bib,exterior,water

HVAC  Mechanical
  Sheet Metal Duct (rectangular)       lf       28.00     18.00  duct,sheet metal,rectangular
  Spiral Duct 200mm                    lf       14.00     11.00  duct,spiral,200mm
  Spiral Duct 300mm                    lf       18.00     16.00  duct,spiral,300mm
  Hydronic Baseboard (perimeter)       lf       38.00     52.00  baseboard,hydronic,heating
  Duct Insulation (2" fibreglass)      sqft      1.80      1.40  duct,insulation,fibreglass
  VAV Box (single duct)                ea      650.00   1450.00  VAV,box,air terminal
  Fan Coil Unit                        ea      850.00   2400.00  fan coil,unit,heating,cooling
  Air Handling Unit (rooftop)          ea     3800.00  24000.00  air handling,rooftop,RTU
  Split System A/C (3-ton)             ea     1400.00   4200.00  split system,air conditioning,3-ton
  Heat Pump (3-ton)                    ea     1600.00   5800.00  heat pump,3-ton,heating
  Boiler (hot water, 200MBH)           ea     2400.00   7800.00  boiler,hot water,heating
  Supply Air Grille 600×300            ea       65.00     85.00  grille,supply air,diffuser
  Return Air Grille 600×600            ea       65.00     75.00  grille,return air,600x600
  Exhaust Fan (toilet room)            ea      180.00    240.00  exhaust fan,toilet room,ventilation
  Thermostat (programmable)            ea       95.00    160.00  thermostat,programmable,controls
  Chiller (air-cooled, 50TR)           ea     4500.00  38000.00  chiller,air cooled,50TR
  Cooling Tower                        ea     4200.00  32000.00  cooling tower,condenser water
  Kitchen Exhaust Hood                 ea     1600.00   4800.00  kitchen hood,exhaust,ventilation

Electrical  Electrical
  Electrical Rough-in (duplex outlet)  ea       85.00     22.00  rough-in,outlet,receptacle
  Electrical Rough-in (switch)         ea       75.00     18.00  rough-in,switch,wiring
  Electrical Panel 100A (residential)  ea      650.00    480.00  panel,100A,residential
  Electrical Panel 200A                ea      950.00    850.00  panel,200A,service
  Electrical Panel 400A (commercial)   ea     1800.00   3400.00  panel,400A,commercial
  Distribution Board (42-circuit)      ea     1400.00   2200.00  distribution,panel,42-circuit
  Transformer (75KVA dry-type)         ea     1200.00   4800.00  transformer,75KVA,dry-type
  Emergency Generator (60KW)           ea     3500.00  22000.00  generator,60KW,emergency
  LED Recessed Light 6"                ea       65.00     48.00  LED,recessed,pot light
  LED Recessed Light 4"                ea       65.00     42.00  LED,recessed,pot light
  LED Pendant Light (commercial)       ea       95.00    220.00  LED,pendant,light
  LED High Bay Light                   ea      120.00    280.00  LED,high bay,warehouse
  Exit Sign (battery backup)           ea       75.00     95.00  exit sign,emergency,battery
  Emergency Lighting Pack              ea       85.00    160.00  emergency,lighting,battery pack
  Data/Comm Outlet (Cat6)              ea       95.00     45.00  data,Cat6,outlet,network
  Data Rack & Patch Panel (24-port)    ea      650.00   1400.00  data,rack,patch panel
  Electrical Grounding Electrode       ea      120.00     85.00  grounding,electrode,ground rod
  Motor Starter (MCC bucket)           ea      650.00   2400.00  motor,starter,MCC
  Conduit 1/2" EMT                     lf        3.80      0.95  conduit,EMT,1/2
  Conduit 3/4" EMT                     lf        4.20      1.40  conduit,EMT,3/4
  Conduit 1" EMT                       lf        4.80      2.20  conduit,EMT,1 inch
  Conduit 2" Rigid                     lf        9.50      9.80  conduit,rigid,2 inch
  Wire 12/2 NMD (Romex)                lf        1.10      0.85  wire,NMD,12/2
  Wire 14/2 NMD (Romex)                lf        1.05      0.60  wire,NMD,14/2
  Wire 8 AWG THWN (in conduit)         lf        0.95      1.10  wire,THWN,8 AWG
  Wire 4 AWG THWN (in conduit)         lf        1.30      2.40  wire,THWN,4 AWG
  LED Strip Light (per metre)          lm       12.00     18.00  LED,strip,light,metre

Fire Protection  Fire Protection
  Sprinkler Head (standard)            ea       45.00     28.00  sprinkler,head,standard
  Sprinkler Head (concealed)           ea       55.00     52.00  sprinkler,head,concealed
  Fire Alarm Initiating Device         ea       95.00    110.00  fire alarm,initiating,device
  Smoke Detector (addressable)         ea       95.00    125.00  smoke detector,addressable,fire alarm
  Pull Station                         ea       95.00    110.00  pull station,fire alarm
  Horn/Strobe Notification Device      ea      110.00    135.00  horn,strobe,fire alarm
  Fire Alarm Control Panel             ea     1400.00   3400.00  fire alarm,control panel,FACP
  Portable Fire Extinguisher (10lb)    ea       35.00     95.00  fire extinguisher,portable,10lb
  Sprinkler Pipe 1" Steel              lf        7.50      4.20  sprinkler,pipe,1 inch,steel
  Sprinkler Pipe 2" Steel              lf       11.00      8.50  sprinkler,pipe,2 inch,steel
  Sprinkler Pipe 4" Steel              lf       18.00     19.00  sprinkler,pipe,4 inch,steel
  Wet-Chemical Suppression (kitchen)   ls     1800.00   3200.00  wet chemical,suppression,kitchen

Elevators  Elevators
  Passenger Elevator (3-stop)          ea     9500.00  68000.00  elevator,passenger,3-stop
  Passenger Elevator (6-stop)          ea    11500.00  92000.00  elevator,passenger,6-stop
  Freight Elevator                     ea    11000.00  88000.00  elevator,freight,goods
  Hydraulic Lift (2-stop)              ea     7500.00  42000.00  lift,hydraulic,2-stop
  Escalator (3m rise)                  ea    12000.00  95000.00  escalator,3m rise
  Stair Lift                           ea      950.00   5800.00  stair lift,accessibility
  Dumbwaiter (2-stop)                  ea     2400.00  14500.00  dumbwaiter,lift,2-stop

Specialties  Specialties
  Toilet Partition (baked enamel)      ea      180.00    680.00  toilet partition,washroom,enamel
  Toilet Partition (stainless)         ea      200.00   1250.00  toilet partition,washroom,stainless
  Grab Bar (stainless, 600mm)          ea       45.00     75.00  grab bar,washroom,accessible
  Washroom Accessories Set             ea      120.00    420.00  washroom,accessories,dispenser
  Locker (steel, single-tier)          ea       45.00    280.00  locker,steel,change room
  Mailboxes (cluster box unit)         ea      220.00   1650.00  mailbox,cluster,residential
  Signage — Door Sign (ADA)            ea       25.00     55.00  signage,door sign,accessible
  Window Blinds (roller)               ea       35.00    140.00  blinds,roller,window
  Access Control (card reader)         ea      380.00    950.00  access control,card reader,security
  Security Camera (IP dome)            ea      220.00    480.00  camera,CCTV,security
  NVR System (16-channel)              ea      350.00   1600.00  NVR,recorder,CCTV,security
  Intercom System                      ea      650.00   1850.00  intercom,entry,security
  Locker Bench                         lf       14.00     38.00  bench,locker,change room
  Signage — Wayfinding System          ls     1200.00   2800.00  wayfinding,signage,system

Equipment  Equipment
  Scissor Lift (daily rental)          day          0    380.00  scissor lift,rental,equipment
  Boom Lift (daily rental)             day          0    520.00  boom lift,rental,equipment
  Swing Stage (monthly)                day          0   1200.00  swing stage,rental,access
  Tower Crane (monthly)                day          0   2800.00  crane,tower,rental
  Mobile Crane (daily)                 day          0   1900.00  crane,mobile,rental
  Concrete Pump Truck                  day          0   1450.00  concrete pump,truck,rental
  Excavator (daily, 20-tonne)          day          0    950.00  excavator,20-tonne,rental
  Skid Steer (daily)                   day          0    420.00  skid steer,loader,rental
  Laser Level (daily)                  day          0     65.00  laser level,rental,survey
  Air Compressor (daily)               day          0     95.00  air compressor,rental,equipment
  Compactor Plate (daily)              day          0     75.00  compactor,plate,rental
  Portable Toilet (monthly)            day          0    180.00  portable toilet,rental,site
  Site Trailer (monthly)               day          0    850.00  site trailer,office,rental
  Scaffolding (per sqft floor area)    sqft         0      2.40  scaffolding,rental,access
  Temporary Fence (monthly/m)          lm           0     22.00  temporary fence,monthly,site

General Conditions  General Conditions
  Site Superintendent (per week)       day    1650.00         0  superintendent,site,staff,weekly
  Project Manager (per week)           day    2200.00         0  project manager,site,staff,weekly
  Safety Officer (per week)            day    1450.00         0  safety officer,site,staff,weekly
  Winter Heating (per week)            day     150.00    650.00  winter heating,temporary heat,propane
  Snow Removal (per event)             day          0    280.00  snow removal,plowing,site
  Commissioning Support                day     950.00         0  commissioning,startup,closeout
  Temporary Power (hook-up)            ls      850.00   1200.00  temporary power,hookup,site
  Temporary Water (hook-up)            ls      380.00    650.00  temporary water,hookup,site
  Site Signage & Barricades            ls           0    850.00  signage,barricades,site safety
  Permits & Fees (allowance)           ls           0   5500.00  permits,fees,municipal,allowance
  Insurance — Builders Risk            ls           0         0  insurance,builders risk,project
  Performance Bond (1%)                ls           0         0  bond,performance,1 percent
  As-Built Drawing Preparation         ls     2800.00         0  as-built,drawings,closeout
  Site Hoarding (per lf)               lf       14.00     18.00  hoarding,site,protection
  Cleaning — Rough (during const.)     sqft      0.25      0.10  cleaning,rough,construction
  Cleaning — Final                     sqft      0.45      0.10  cleaning,final,closeout
`;
