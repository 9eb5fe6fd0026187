/** Lines: name, unit, labour and material per unit, remarks. `notation.ts` says what the remarks mean. */
export const interiorsAndSystems = `
# Doors / Frames / Hardware  #7c2d12

## HM Doors & Frames — Commercial
Hollow metal doors / frames with hardware sets.
DR1  Door Openings  ea
  Hollow Metal Door                        ea      140.00    520.00  follows
  Hollow Metal Frame                       ea      150.00    320.00  follows
  Hardware Set                             ea      140.00    480.00  follows
  Door Closer                              ea       65.00    220.00
  Panic Device                             ea      120.00    640.00

## Overhead / Sectional Doors
Insulated sectional overhead doors with operators.
OH1  Overhead Door  ea
  Insulated Sectional Door 12×12           ea      950.00   3800.00  follows
  Electric Operator                        ea      350.00   1200.00  follows
  Safety Edge, Photo Eyes & Wiring         ea      220.00    280.00

## Residential Exterior Doors & Windows
Vinyl windows and insulated entry doors.
RW1  Windows & Doors  ea
  Vinyl Window                             ea      180.00    620.00
  Insulated Entry Door                     ea      250.00   1150.00
  Patio Door                               ea      320.00   1600.00
  Foam, Flashing & Capping                 lf        4.50      3.50  waste 10

# Specialties  #6d28d9

## Washroom Partitions & Accessories
Toilet partitions, grab bars, accessories.
WR1  Washroom  ea
  Toilet Partition (per stall)             ea      180.00    850.00
  Urinal Screen                            ea       90.00    280.00
  Grab Bars                                ea       45.00     75.00
  Mirror                                   ea       45.00    160.00
  Dispensers & Accessories                 ea       60.00    240.00

## Signage, Lockers & Fire Extinguishers
Code signage and Div 10 items.
SP1  Div 10 Items  ea
  Code & Room Signage                      ea       25.00     55.00
  Lockers                                  ea       45.00    280.00
  Fire Extinguisher & Cabinet              ea       45.00    180.00
  Corner Guards                            lf        4.00     12.00

# Elevators  #1d4ed8

## Elevator — Allowance
Hydraulic / MRL elevator allowance (trade price required).
EL1  Elevator  ea
  Elevator (2–4 stops) — supply & install  ea           0         0  allowance, note "Allowance — enter the elevator sub quote"
  Pit Ladder / Sump                        ea      400.00    900.00
  Inspection & Certification (TSSA)        ls           0   2500.00

# Fire Protection  #dc2626

## Sprinkler System — Light Hazard
Wet sprinkler by floor area.
FPS1  Wet System  sqft
  Branch & Main Piping                     sqft      1.80      1.30  waste 5, follows
  Sprinkler Heads                          ea       45.00     28.00  waste 3
  Riser & Alarm Valve                      ea     1800.00   3600.00
  Backflow Preventer                       ea      650.00   2400.00
  Fire Department Connection               ea      350.00    750.00
  Design, Permit & Hydrostatic Test        ls           0   3500.00

# Fire Alarm & Low Voltage  #ca8a04

## Fire Alarm System
Addressable fire alarm by device count.
FA1  Fire Alarm  ea
  Smoke / Heat Detector                    ea       95.00    110.00
  Pull Station                             ea       95.00    110.00
  Horn / Strobe                            ea      110.00    135.00
  Control Panel & Annunciator              ea     1800.00   4500.00
  Fire Alarm Cable & Conduit               lf        3.50      1.80  waste 3
  Verification Certificate                 ls           0   2800.00

## Data / Security / Access Control
Structured cabling, cameras, card readers.
LV1  Low Voltage  ea
  Cat6 Data Drop                           ea       95.00     45.00  waste 5
  IP Camera                                ea      220.00    480.00
  Card Reader & Electric Strike            ea      380.00    950.00
  Rack, Patch Panel & Switch               ea      650.00   2400.00
  Cable Tray                               lf       12.00     16.00

# Solar PV  #f59e0b

## Rooftop Solar PV
Grid-tied rooftop PV by installed kW.
PV1  Solar Array  ea
  PV Modules (per kW)                      ea      250.00    850.00  follows
  Racking & Ballast (per kW)               ea      180.00    320.00  follows
  Inverter (per kW)                        ea       80.00    350.00  follows
  Disconnects, Wiring & Metering           ls     2200.00   3200.00  waste 5
  Engineering & Utility Connection         ls           0   4500.00
`;
