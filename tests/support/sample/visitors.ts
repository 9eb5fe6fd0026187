/*
 * Signs three visitors in at the school project, using day offsets that `day` turns into dates.
 * The visitor of today has not left yet, so the data covers both an open visit and finished ones.
 */
import type { Saved } from '../../../src/contract/operation.ts';
import { data } from '../answer.ts';
import { type Sample, textTable } from '../sample.ts';

const visits = `
visitor_name        company                         host          days
Amélie Charbonneau  Maple Grove School Board        Dana Okafor   0
Raj Subramaniam     Electrical Safety Authority     Luc Tremblay  -1
Karen Whitfield     Whitfield Lindqvist Architects  Dana Okafor   -3
`;

export default async function fillVisitors({ api, day, projects }: Sample) {
  for (const { days, ...visit } of textTable<Saved<'site_visitors'> & { days: number }>(visits)) {
    // Offset 0 gives null, meaning still on site; -1 and -3 give a departure at 11:40 on the day
    // of arrival.
    const check_out = days < 0 ? `${day(days)}T11:40` : null;
    await data(api.saveSiteVisitor({ ...visit, project_id: projects.school, check_in: `${day(days)}T08:15`, check_out }));
  }
}
