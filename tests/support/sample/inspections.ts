/*
 * Writes four kinds of site records for the school: inspections, concrete pours, welds and embeds.
 * Each text table has a days column, which the loops take off and turn into a date, so the records
 * keep their age whenever the sample is filled. The saves are awaited one by one, so the rows go
 * in as listed, oldest first.
 */
import type { Saved } from '../../../src/contract/operation.ts';
import { data } from '../answer.ts';
import { type Sample, textTable } from '../sample.ts';

/**
 * The offset that day() takes, negative for the past; it belongs to the table and is not saved
 * with the record.
 */
type Dated<Line> = Line & { days: number };

const inspections = textTable<Dated<Saved<'regulatory_inspections'>>>(`
days  inspection_type  inspector        result       deficiencies
-96   Pre-pour         Gordon MacIsaac  Pass
-41   Framing          Gordon MacIsaac  Conditional  Bridging missing between the joists at grid C4 to C6
-6    Rough-in         Raj Subramaniam  Fail         Firestopping incomplete at the stair B penetrations
`);

/**
 * The last pour is 12 days old, so it has a seven-day strength but no 28-day one yet.
 */
const pours = textTable<Dated<Saved<'concrete_pours'>>>(`
days  location                   mix_design  volume_m3  strength_mpa  slump_mm  air_pct  temp_c  ticket_number  seven_day_strength  twenty_eight_day_strength
-94   Footings, grid A1 to C6    25 MPa F-2  86         25            80        5.5      18      LR-48211       19.4                28.1
-71   Foundation walls, east     30 MPa F-1  64.5       30            100       6        16      LR-48790       23.2                33.6
-12   Slab on grade, gymnasium   30 MPa N    112        30            120       2        14      LR-50342       22.8
`);

const welds = textTable<Dated<Saved<'weld_logs'>>>(`
days  joint_id  location                   welder_name   welder_stamp  wps     electrode  position  ndt_method  ndt_result  accepted
-48   W-101-A   Column splice, grid B3     Marek Nowak   MN-14         WPS-02  E4918      2G        UT          Pass        1
-47   W-102-A   Moment frame, grid C4      Marek Nowak   MN-14         WPS-02  E4918      3G        UT          Pass        1
-9    W-214-B   Canopy outrigger, grid A1  Sofia Duarte  SD-07         WPS-05  ER49S-6    4F        MT          Undercut    0
`);

/**
 * The accepted flag agrees with the survey: the plate sits 2 mm off its elevation with 6 allowed,
 * the sleeve 16 mm off (-0.900 against -0.884) with 10 allowed.
 */
const embeds = textTable<Dated<Saved<'embed_logs'>>>(`
days  embed_tag  embed_type    location         elevation  survey_x  survey_y  survey_z  tolerance_mm  installer     accepted
-73   E-101      Anchor plate  Pier, grid B3    +0.150     12.402    8.398     0.152     6             Luc Tremblay  1
-72   E-108      Sleeve        East foundation  -0.900     24.618    3.011     -0.884    10            Luc Tremblay  0
`);

/** What inspectors and testing firms recorded on the school. */
export default async function fillInspections({ api, day, projects: { school: project_id } }: Sample) {
  // Takes the first permit listed, so the school's permits must be saved before. Without one,
  // permit_id is undefined and the inspections are still sent.
  const [permit] = await data(api.getPermits(project_id));
  for (const { days, ...inspection } of inspections) {
    // A Conditional result gets no second date, just like a Pass.
    const re_inspection_date = inspection.result === 'Fail' ? day(4) : null;
    await data(api.saveRegulatoryInspection({ ...inspection, project_id, permit_id: permit?.id, date: day(days), re_inspection_date }));
  }
  for (const { days, ...pour } of pours)
    await data(
      api.saveConcretePour({ ...pour, project_id, pour_date: day(days), supplier: 'Lakeshore Ready Mix', test_cylinder_count: 4 }),
    );
  for (const { days, ...weld } of welds) await data(api.saveWeldLog({ ...weld, project_id, weld_date: day(days) }));
  for (const { days, ...embed } of embeds) await data(api.saveEmbedLog({ ...embed, project_id, installed_date: day(days) }));
}
