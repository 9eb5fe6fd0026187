/*
 * Fills the school project with its daily records, safety and quality records, and site photos.
 * The text tables give one row per record, and the loops add shared values and use the row index
 * for variation. Columns that are mere input, such as day offsets and photo colours, are split off
 * before a row is saved. The three parts run one after another and share no results, but the
 * deficiencies draw on subcontractors that must already have been saved for the project.
 */
import sharp from 'sharp';
import type { Saved } from '../../../src/contract/operation.ts';
import { data } from '../answer.ts';
import { type Sample, textTable } from '../sample.ts';

const days = `
days  weather  high  low  crew  hours  work
0     Cloudy   4     -2   14    8      Second-floor steel studs along gridline C; drywall boarding begun in classrooms 201 to 204.
-1    Snow     -1    -8   11    6.5    Snow cleared from the roof deck. Curtain wall mullions set at the east stair.
-2    Clear    6     0    16    9      Gymnasium slab poured and finished. Block wall at the elevator shaft topped out.
-3    Rain     8     3    12    8      Sprinkler mains hung in the ground-floor corridor.
`;

const deficiencies = `
item_number  location                 description                                              priority  status       due
DEF-001      Classroom 104            Door frame out of plumb, leaf binds at the head          Medium    Closed       -20
DEF-002      East stair               Sealant missing at the curtain wall sill                 Critical  Open         -4
DEF-003      Ground-floor corridor    Ceiling tiles stained below the sprinkler branch line    High      In Progress  3
DEF-004      Barrier-free washroom    Grab bar mounted 40 mm above the specified height        High      Corrected    10
DEF-005      Gymnasium                Hairline cracks in the slab near the north control joint  Low      Open         30
`;

const products = `
product_name                     supplier                     sds_on_file  days
Polyurethane spray foam, part A  Northern Insulation Supply   1            18
Silicone weatherproofing sealant  Lakeshore Building Products  1           400
Concrete curing compound         Dufferin Admixtures          0            200
Propane, 100 lb cylinders        Peel Fuel & Gas              1            -6
`;

const photos = `
scope     phase     tags                 colour
Concrete  Structure  slab, gymnasium     #8a939c
Glazing   Envelope  curtain wall, leak   #6f9fc4
Drywall   Rough-in  classroom 201        #c9bfa8
Roofing   Envelope  snow                 #5d6670
Masonry   Structure  elevator shaft      #a8694f
`;

/**
 * Each table row becomes two records for the same date, a field log and a daily report. They share
 * the texts and the weather, so the two tell the same story.
 */
async function fillDays({ api, day, projects }: Sample) {
  const project_id = projects.school;
  const lines = textTable<{ days: number; weather: string; high: number; low: number; crew: number; hours: number; work: string }>(days);
  for (const [index, { weather, high, low, crew, hours, work, ...line }] of lines.entries()) {
    const date = day(line.days);
    // Only the snow day has a delay text; the other days store an empty one.
    const delays = weather === 'Snow' ? 'Roofers stood down until 10:30 for snow removal.' : '';
    const texts = { work_performed: work, delays, visitors: 'Karen Whitfield, architect' };
    await data(
      api.saveFieldLog({
        project_id,
        date,
        weather,
        temp_high: high,
        temp_low: low,
        workforce_count: crew,
        hours_worked: hours,
        hourly_rate: 48.5,
        ...texts,
      }),
    );
    // The rows run from the newest day back, so the report number counts down from 142 to 139 and
    // later dates have higher numbers. Labour hours are crew times hours each: 14 × 8 = 112 for
    // the first row, 11 × 6.5 = 71.5 for the second. The three logs are lists stored as JSON text,
    // so a reader has to parse them.
    await data(
      api.saveDailyReport({
        ...texts,
        project_id,
        report_number: String(142 - index),
        report_date: date,
        created_by: 'Luc Tremblay',
        weather,
        temperature: `${high}/${low}`,
        crew_count: crew,
        labor_hours: crew * hours,
        materials_used: '240 sheets of 5/8" type X board\n3 skids of mineral wool',
        equipment_used: 'Telehandler, two scissor lifts',
        incidents: index === 0 ? 'Near miss: unsecured ladder at the east stair, tied off at once.' : '',
        production_log: JSON.stringify([{ id: 1, trade: 'Drywall', description: 'Boarding, level 2', qty: 2400, unit: 'sf' }]),
        delay_log: JSON.stringify([
          {
            id: 2,
            reason: 'Inspection hold',
            description: 'Waiting for the firestop review',
            duration_hrs: 1.5,
            responsible: 'Consultant',
          },
        ]),
        look_ahead: JSON.stringify([
          { id: 3, task_date: day(9), task: 'Rooftop units craned in', trade: 'Mechanical', assignee: 'Dana Okafor' },
        ]),
      }),
    );
  }
}

async function fillSafetyAndQuality({ api, day, projects }: Sample) {
  const project_id = projects.school;
  // Holds what both incidents have in common. The near miss has no injured person, so the injury
  // fields appear in the second incident alone.
  const incident = { project_id, reported_to: 'Safety Officer' };
  await data(
    api.saveIncident({
      ...incident,
      date: day(-2),
      incident_type: 'Near Miss',
      status: 'Open',
      description: 'Unsecured ladder slid at the east stair landing',
    }),
  );
  await data(
    api.saveIncident({
      ...incident,
      date: day(-47),
      incident_type: 'Medical Aid',
      status: 'Closed',
      description: 'Laceration from the edge of a steel stud, four stitches',
      injured_party: 'Mateusz Wojciechowski',
      body_part: 'Hand',
      wsib_number: '031884207',
    }),
  );
  await data(
    api.saveInspection({
      project_id,
      date: day(-5),
      inspector: 'Priya Raman',
      location: 'Roof and east stair',
      score: 88,
      deficiencies: 'Guardrail gap at the roof hatch',
    }),
  );
  await data(
    api.saveToolboxTalk({
      project_id,
      date: day(-1),
      topic: 'Cold stress and icy walkways',
      facilitator: 'Luc Tremblay',
      attendees: '14',
      duration: 15,
      signed: 1,
    }),
  );
  // The two inspections differ in outcome, one a pass and one conditional, to cover both results.
  const inspection = { project_id, inspector: 'Karen Whitfield' };
  await data(
    api.saveQualityInspection({
      ...inspection,
      date: day(-3),
      location: 'Gymnasium slab',
      inspection_type: 'Pre-pour',
      result: 'Pass',
      score: 96,
    }),
  );
  await data(
    api.saveQualityInspection({
      ...inspection,
      date: day(-9),
      location: 'East stair',
      inspection_type: 'Envelope',
      result: 'Conditional',
      score: 74,
      deficiencies: 'Air barrier not lapped at the sill',
    }),
  );
  // This report is raised on the same day as the conditional inspection above and concerns the
  // same air barrier laps, so the two dates should move together.
  await data(
    api.saveNcr({
      project_id,
      ncr_number: 'NCR-001',
      date_raised: day(-9),
      description: 'Air barrier membrane laps less than the specified 75 mm',
      raised_by: 'Karen Whitfield',
      assigned_to: 'Northwind Glazing',
      severity: 'Major',
      status: 'Under Review',
    }),
  );
  const subs = await data(api.getSubcontractors(project_id));
  // The rows are saved from last to first, so DEF-005 goes in first and DEF-001 last. The index
  // follows that reversed order, and so does the choice of subcontractor below.
  for (const [index, { due, ...item }] of textTable<Saved<'deficiency_items'> & { due: number }>(deficiencies).toReversed().entries()) {
    // A closed item counts as completed on its due date, and the others have no completion date.
    // DEF-001 is thus found 30 days ago and completed 20 days ago.
    const dates = { identified_date: day(-30), due_date: day(due), completed_date: item.status === 'Closed' ? day(due) : null };
    // The remainder deals the items out to the subcontractors in turn and starts again when they
    // run out: with three of them, the fourth item goes to the first. With none, the lookup gives
    // undefined and the item is saved without an assignee.
    await data(api.saveDeficiency({ ...item, ...dates, project_id, assigned_to: subs[index % subs.length]?.company_name }));
  }
  // `left` is the number of days until the sheet expires; the propane's -6 puts its expiry in the
  // past.
  for (const { days: left, ...product } of textTable<Saved<'whmis_log'> & { days: number }>(products)) {
    await data(api.saveWhmis({ ...product, project_id, expiry: day(left), notes: 'Keep in the ventilated container; gloves and goggles' }));
  }
}

export default async function fillSite(sample: Sample) {
  await fillDays(sample);
  await fillSafetyAndQuality(sample);
  for (const [index, { colour, ...photo }] of textTable<Saved<'site_photos'> & { colour: string }>(photos).entries()) {
    // Each photo is a plain 800 by 600 rectangle in the row's colour, made in memory, so the
    // sample needs no image files.
    const picture = await sharp({ create: { width: 800, height: 600, channels: 3, background: colour } })
      .jpeg()
      .toBuffer();
    // Photos are three days apart, from today back to 12 days ago. The third alone is marked as
    // 360 degrees. The first, third and fifth get a position; for the others the spread of `false`
    // adds no keys, so the coordinates are absent and not null.
    await data(
      sample.api.saveSitePhoto({
        ...photo,
        project_id: sample.projects.school,
        photo_path: `data:image/jpeg;base64,${picture.toString('base64')}`,
        taken_at: `${sample.day(-index * 3)} 14:20:00`,
        is_360: Number(index === 2),
        ...(index % 2 === 0 && { gps_lat: 43.589, gps_lon: -79.6441 }),
      }),
    );
  }
}
