/** Lines: name, unit, labour and material per unit, remarks. `notation.ts` says what the remarks mean. */
export const buildingServices = `
# Mechanical  #be185d

## HVAC Rough-in
Ductwork, registers and equipment connections
HV1  HVAC Rough-in  sqft
  Ductwork Sheet Metal        sqft         6.50      4.20  waste 8
  Insulation (R-6)            sqft         1.20      1.40  waste 5
  Diffusers / Grilles         ea          65.00     85.00
  Equipment Connections       ls              0         0

## Sprinkler — Wet System
Wet-pipe sprinkler system rough-in
SP1  Sprinkler  sqft
  Pipe & Fittings             sqft         1.80      1.30  waste 8, follows
  Sprinkler Heads             ea          45.00     28.00
  Riser Assembly              ls              0   4500.00
  Hangers / Supports          ls              0    850.00

# Mechanical  #0ea5e9

## Mechanical — Residential HVAC
Residential furnace, AC, ductwork, and ventilation
MH1  Heating  ls
  Gas Furnace (80k BTU)       ea         850.00         0
  Ductwork Supply             lf          14.00      9.00
  Ductwork Return             lf          12.00      8.00
  Registers / Diffusers       ea          45.00     25.00
MH2  Cooling  ls
  Central AC Unit             ea         850.00         0
  Refrigerant Lines           ls              0         0
MH3  Ventilation & IAQ  ls
  HRV Unit                    ea         650.00         0
  Bathroom Exhaust Fan        ea         180.00    150.00
  Kitchen Hood / Makeup Air   ls              0         0

## Mechanical — Commercial HVAC
Commercial VAV, split DX, or chilled water HVAC systems
MC1  Air Handling  ls
  AHU / RTU (allowance)       ea              0         0  untaxed
  VAV Box                     ea              0         0
  Sheet Metal Ductwork        sqft         6.50      4.50  follows
  Insulated Flex Duct         lf           5.00      4.00
MC2  Piping & Hydronic  lf
  Chilled Water Pipe          lf          18.00     22.00
  Hot Water Pipe (heating)    lf          15.00     18.00
  Pump / Heat Exchanger       ea              0         0  untaxed
MC3  Controls & TAB  ls
  DDC Controls                ls              0         0
  Test & Balance (TAB)        ls              0         0  untaxed
MC4  Equipment  ls
  Rigging / Crane for RTU     ls              0         0  untaxed, group "Equipment"

# Electrical  #ca8a04

## Lighting Rough-in
Lighting circuits, fixtures and switches
EL1  Lighting  sqft
  Wire & Conduit              sqft         1.40      0.95  waste 8, follows
  Switches / Receptacles      ea          45.00     18.00
  Fixtures (allowance)        ea          85.00    180.00
  Panel & Breakers            ls              0   1800.00

## Power Rough-in
Branch circuits and power feeders
PW1  Power  sqft
  Conduit & Wire              sqft         1.60      1.20  waste 8, follows
  Receptacles                 ea          45.00     16.00
  Junction Boxes              ea          28.00     12.00
  Panel Tie-in                ls              0         0

# Electrical  #f59e0b

## Electrical — Residential / Light Commercial
Standard electrical rough-in and finish for residential or light commercial
EL1  Rough-in  ls
  Panel Upgrade (200A)        ea         850.00    850.00
  Branch Circuit Wiring       circuit    180.00    120.00
  Conduit / EMT               lf           4.50      2.80
  Junction Boxes              ea          35.00     12.00
EL2  Devices & Fixtures  ls
  Duplex Receptacle           ea          40.00     10.00
  GFCI Receptacle             ea          48.00     32.00
  Single-Pole Switch          ea          40.00     10.00
  Light Fixture (allowance)   ea          65.00         0
  Smoke / CO Detector         ea          55.00     65.00
EL3  Low Voltage / Data  ls
  Cat6 Data Drop              drop        95.00     45.00
  Structured Wiring Panel     ls              0         0
  Security Rough-in           ea              0         0

## Electrical — Commercial / ICI
Commercial ICI electrical for office, retail, or industrial
EC1  Service & Distribution  ls
  Main Service Entry          ls              0         0  untaxed
  Distribution Panel (MDP)    ea              0         0
  Sub-Panel                   ea              0         0
  Cable Tray                  lf          18.00     24.00
EC2  Branch Wiring  ls
  MCM Cable (RWU90)           lf          12.00     18.00
  #12 AWG Branch Circuit      circuit    250.00    180.00
  Conduit (rigid)             lf          11.00      9.00
EC3  Lighting  ls
  LED Troffer / Panel         ea          95.00         0
  Emergency / Exit Light      ea          85.00         0
  Lighting Controls           ea              0         0
EC4  Equipment  ls
  Electrical Tools            ls              0         0  group "Equipment"
  Lift / Access Equipment     month           0         0  group "Equipment", untaxed

# Plumbing  #0369a1

## Domestic Water Rough
Hot/cold water rough-in
DW1  Domestic Water  sqft
  Copper / PEX Pipe           sqft         1.30      0.85  waste 8, follows
  Fittings                    ls              0    650.00
  Valves                      ea          45.00     65.00
  Hangers                     ls              0    220.00

## DWV Rough-in
Drain, waste and vent rough-in
DWV1  DWV  sqft
  PVC Pipe                    sqft         1.40      0.70  waste 8, follows
  Fittings                    ls              0    600.00
  Cleanouts                   ea          55.00     35.00
  Hangers                     ls              0    200.00

# Plumbing  #6366f1

## Plumbing — Residential
Residential rough-in and trim-out, single family or multi-unit
PR1  Rough-in  fixture
  Drain, Waste & Vent (DWV)   lf          14.00      7.00
  Domestic Cold Water         lf           8.00      4.00
  Domestic Hot Water          lf           8.50      4.50
  Gas Rough-in                lf          14.00      8.00
PR2  Fixtures & Trim  ls
  Toilet                      ea         180.00         0
  Vanity Faucet               ea         140.00         0
  Kitchen Sink & Faucet       ea         200.00         0
  Bathtub / Shower Valve      ea         280.00         0
  Water Heater (rental conn)  ea         350.00         0

## Plumbing — Commercial / ICI
Commercial plumbing for office, institutional, or industrial
PC1  Underground / Below Grade  lf
  Cast Iron Drain             lf          32.00     38.00
  Floor Drains                ea         280.00    220.00
  Grease Trap                 ea              0         0  untaxed
PC2  Above Grade Supply & DWV  lf
  Copper Water Main           lf          35.00     55.00
  ABS / PVC DWV               lf          16.00      9.00
  Backflow Preventer          ea         450.00         0  untaxed
PC3  Plumbing Fixtures  fixture
  Commercial Water Closet     ea         320.00         0
  Commercial Urinal           ea         300.00         0
  Stainless Sink              ea         260.00         0
PC4  Equipment  ls
  Plumbing Tools & Equip      ls              0         0  group "Equipment"
`;
