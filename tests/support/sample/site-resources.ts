/*
 * Fills in the people, machines and stock of the sample, for the most part on the school project.
 * Each parent record is saved first, because the certificate, shift, service, inspection,
 * allocation or stock movement that follows needs the id from that save. Row positions decide the
 * variations, such as who is absent or which machine goes to the clinic, so reordering a table
 * changes the story the data tells. Clock punches are the exception: they are gathered over all
 * workers and saved together at the end.
 */
import type { Punch } from '../../../src/contract/labour.ts';
import type { Saved } from '../../../src/contract/operation.ts';
import { data } from '../answer.ts';
import { type Sample, textTable } from '../sample.ts';

const workers = `
name                   trade       role        employee_id  hourly_rate  cert_type               days
Luc Tremblay           Carpenter   Foreman     E-104        52           First Aid / CPR         21
Mateusz Wojciechowski  Carpenter   Journeyman  E-131        44.5         Fall Arrest             -12
Amandeep Kaur Dhillon  Operator    Journeyman  E-152        47           Forklift / Telehandler  410
Jean-Sébastien Gagnon  Labourer    Apprentice  E-177        29           WHMIS                   190
`;

const units = `
name                 type          status       hourly_rate  daily_rate  purchase_cost  engine_hours  days
Telehandler 10K      Forklift      in-use       85           560         168000         2140          12
Mini excavator       Excavator     available    72.5         480         94500          1312          140
Scissor lift 26 ft   Scissor Lift  maintenance  24           150         21800          860           -5
Crew truck 3         Vehicle       in-use       18           120         58900          0             220
`;

const stock = `
sku       name                             category      unit   unit_cost  on_hand  reorder_point  location
DW-58X    Type X board 5/8", 4 × 10        Drywall       SHEET  24.85      310      100            Warehouse bay 2
FS-TEK10  Self-drilling screws #10, 1,000  Fasteners     BOX    38.4       6        10             Shelf A3
LB-2610   Spruce 2 × 6 × 10                Lumber        EA     11.27      184      60             Yard
PP-HARN   Full-body harness                PPE / Safety  EA     189        9        0              Tool crib
`;

async function fillLabour({ api, day, projects }: Sample) {
  const project_id = projects.school;
  // Punches carry the project's name as well as its id, so the name is looked up once here. It
  // stays undefined if no project has that id.
  const project_name = (await data(api.getProjects())).find(({ id }) => id === project_id)?.name;
  const punches: Punch[] = [];
  // `cert_type` and `days` belong to the certificate, so they are split off before the rest of the
  // row is saved as the worker.
  for (const [index, { cert_type, days, ...worker }] of textTable<Saved<'workers'> & { cert_type: string; days: number }>(
    workers,
  ).entries()) {
    // The row index becomes the third of the last four digits, giving 0104, 0114, 0124 and 0134.
    // An index of 10 or more would make the number a digit too long.
    const { id: worker_id } = await data(api.saveWorker({ ...worker, phone: `905-555-01${index}4` }));
    const [worker_name, trade] = [worker.name!, worker.trade!];
    // `days` is the offset of the expiry date, and the issue date lies 1095 days before it: 21
    // gives an issue offset of -1074. The row with -12 yields a certificate that has already
    // expired.
    const certificate = {
      cert_type,
      cert_number: `ON-${48213 + index * 977}`,
      issued_by: 'Provincial Safety Association',
      issue_date: day(days - 1095),
      expiry_date: day(days),
    };
    await data(api.saveWorkerCertification({ ...certificate, worker_id, worker_name }));
    const shift = {
      shift_date: day(0),
      shift_start: '07:00',
      shift_end: '15:30',
      location: 'Level 2',
      supervisor: 'Luc Tremblay',
      status: index === 3 ? 'absent' : 'on_site',
    };
    await data(api.saveWorkforceSchedule({ ...shift, project_id, worker_id, worker_name, trade, role: worker.role }));
    // `index % 2` gives the second and fourth workers one hour of overtime and the others none.
    const hours = { regular_hours: 8, overtime_hours: index % 2, base_rate: worker.hourly_rate, burden_pct: 25 };
    await data(
      api.saveCrewTimeSheet({ ...hours, project_id, work_date: day(-1), worker_name, trade, worker_role: worker.role!.toLowerCase() }),
    );
    // Makes ten punches per worker, from yesterday back to ten days ago, so four workers give 40.
    for (let back = 1; back <= 10; back++) {
      // A date and time without a zone is read as local time, so the shift starts at 07:00 where
      // the program runs; `toISOString` below then stores it in UTC. The first worker stays until
      // 17:30.
      const [start, end] = ['07:00', index === 0 ? '17:30' : '15:30'].map(time => new Date(`${day(-back)}T${time}`));
      // One punch in the whole set is flagged: the fourth worker's latest. Its distance of 840
      // lies outside the 200 m radius saved below, and the 35 of the others lies inside.
      const geofence_flag = index === 3 && back === 1;
      const position = {
        clock_in_lat: 43.589,
        clock_in_lon: -79.6441,
        clock_in_accuracy: 12,
        distance_from_site: geofence_flag ? 840 : 35,
        geofence_flag,
      };
      const times = { clock_in: start.toISOString(), clock_out: end.toISOString(), breaks: [] };
      // Workers start at the same moment on the same day, so the start time alone would repeat.
      // Adding the row index in milliseconds keeps the ids apart.
      punches.push({
        id: start.getTime() + index,
        worker_name,
        trade,
        project_id,
        project_name,
        status: geofence_flag ? 'flagged' : 'completed',
        ...times,
        ...position,
      });
    }
  }
  await data(api.saveTimeClock({ key: 'entries', put: punches }));
  await data(api.saveTimeClock({ key: 'geofences', put: { [project_id]: { lat: 43.5892, lon: -79.6444, radius_m: 200 } } }));
}

async function fillEquipment({ api, day, projects }: Sample) {
  for (const [index, { days, ...unit }] of textTable<Saved<'equipment'> & { days: number }>(units).entries()) {
    // A unit that is available or under maintenance belongs to no project, which is stored as
    // null.
    const assigned_project_id = unit.status === 'in-use' ? projects.school : null;
    const telematics = { fuel_l: 40 + index * 9, gps_lat: 43.589, gps_lon: -79.6441 };
    const { id: equipment_id } = await data(
      api.saveEquipment({ ...unit, ...telematics, assigned_project_id, next_service_date: day(days), insurance_expiry: day(280) }),
    );
    await data(
      api.saveEquipmentPM({
        equipment_id,
        pm_type: 'Hydraulic',
        scheduled_date: day(days),
        cost: 640,
        performed_by: 'Peel Equipment Service',
      }),
    );
    // The status drives the inspection too, so a unit in maintenance is the one reported with a
    // defect and a 0 for safe to operate.
    const unsafe = unit.status === 'maintenance';
    const findings = { safe_to_operate: Number(!unsafe), defects: unsafe ? 'Hydraulic leak at the lift cylinder' : '' };
    await data(
      api.saveDvir({
        ...findings,
        equipment_id,
        inspection_date: day(-index),
        inspected_by: 'Amandeep Kaur Dhillon',
        engine_hours: unit.engine_hours,
      }),
    );
    // Both `hours` and `days` are filled in whatever the type; rows alternate between hourly and
    // daily, starting with hourly.
    const charge = {
      alloc_type: index % 2 ? 'daily' : 'hourly',
      hours: 6.5,
      days: 2,
      scope: 'Site work',
      operator: 'Amandeep Kaur Dhillon',
    };
    await data(
      api.saveEquipmentAllocation({ ...charge, equipment_id, project_id: index === 1 ? projects.clinic : projects.school, date: day(0) }),
    );
  }
}

export default async function fillResources(sample: Sample) {
  const { api, day, projects } = sample;
  await fillLabour(sample);
  await fillEquipment(sample);
  for (const item of textTable<Saved<'inventory_items'>>(stock)) {
    const { id: item_id } = await data(api.saveInventoryItem({ ...item, vendor: 'Lakeshore Building Products' }));
    // The movement takes its unit cost from the item itself, so the two agree.
    const issue = { type: 'issue', qty: 2, unit_cost: item.unit_cost, txn_date: day(-2), performed_by: 'Luc Tremblay' };
    await data(api.saveInventoryTransaction({ ...issue, item_id, project_id: projects.school }));
  }
}
