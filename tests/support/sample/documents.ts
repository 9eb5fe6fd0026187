/*
 * Fills the school project's paperwork: RFIs, submittals, meetings with action items, letters,
 * contacts and contract documents. Table rows are parsed, their day offsets become dates, and the
 * remaining columns go to the API under their own names, so a column heading must be the name of a
 * saved field unless the loop takes it out. Meetings are saved before the action items, which need
 * a meeting's id. Contract documents also get a real PDF on disk, written before the record that
 * points to it.
 */
import { mkdirSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import type { Saved } from '../../../src/contract/operation.ts';
import { desktop } from '../../../src/service/core/desktop.ts';
import { data } from '../answer.ts';
import { pdfOf } from '../drawing.ts';
import { type Sample, textTable } from '../sample.ts';

/**
 * Recipient of the RFIs; the letters and contacts spell the same name out in their tables, so a
 * change has to be made there too.
 */
const ARCHITECT = 'Whitfield Lindqvist Architects';

/**
 * `sent` and `answered` are days from today, negative for the past, and "no" means there is no
 * answer yet.
 */
const rfis = `
rfi_number  subject                                                status    priority  category        sent  answered  cost_impact  schedule_impact  drawing_reference
RFI-011     Lintel bearing at the gymnasium doors                  Closed    Medium    Clarification   -34   -27       0            0                S-204
RFI-012     Roof drain conflicts with joist J14 above the library  Answered  High      Conflict        -15   -4        8400         3                M-301
RFI-013     Substitute for the discontinued acoustic ceiling tile  Open      Urgent    Substitution    -10   no        12750        10               A-611
`;

const submittals = `
submittal_number  description                                   spec_section  type          status             revision  sent  reviewed
05-001            Structural steel erection drawings, level 2   05 12 00      Shop Drawing  Approved as Noted  1         -92   -80
07-004            Modified bitumen roofing membrane and primer  07 52 00      Product Data  Approved           0         -61   -52
08-002            Aluminum curtain wall, east elevation         08 44 13      Shop Drawing  Revise & Resubmit  2         -19   -6
09-007            Resilient sheet flooring, three colours       09 65 16      Sample        Pending            0         -3    no
`;

/**
 * The action items attach to the second row, so a meeting inserted above it would take them over.
 */
const meetings = `
title                              type          status     location     chair            days
Site meeting no. 15                Site Meeting  Scheduled  Site office  Dana Okafor      6
Ceiling space coordination         Coordination  Completed  Level 2      Luc Tremblay     -3
Owner review of the spring phases  Owner         Completed  Board room   Karen Whitfield  -11
`;

const actionItems = `
description                                               assigned_to      priority  status       days
Issue the revised reflected ceiling plan for corridor 2B  Karen Whitfield  High      Open         -2
Reroute the sprinkler main below duct D7                  Priya Raman      Medium    In Progress  4
Confirm the shutdown window for the electrical tie-in     Dana Okafor      Urgent    Complete     -1
`;

/**
 * A status of Unread has an effect beyond its label: such letters also get a response deadline.
 */
const letters = `
ref_number  type    direction  from_party                      to_party                        subject                                       priority  status     days
L-041       Notice  Sent       Dana Okafor                     Maple Grove School Board        Notice of delay: late electrical service      High      Responded  -12
E-118       Email   Received   Whitfield Lindqvist Architects  Dana Okafor                     Site instruction 9: gymnasium wall padding    Normal    Unread     -1
L-042       Claim   Received   Tri-City Scaffolding            Dana Okafor                     Extra rental for the east stair tower         Urgent    Unread     0
M-007       Memo    Sent       Luc Tremblay                    All trades                      Site hours during the examination period      Low       Filed      -25
`;

/**
 * These rows are saved as they stand, with only the project id added.
 */
const contacts = `
first_name  last_name    company                         role           title                    phone         email                           city
Amélie      Charbonneau  Maple Grove School Board        Owner          Manager of Facilities    905-555-0111  acharbonneau@mgsb.example       Mississauga
Karen       Whitfield    Whitfield Lindqvist Architects  Architect      Principal                416-555-0152  karen@whitfield.example         Toronto
Tomasz      Nowak        Nowak Structural Engineering    Engineer       Engineer of Record       416-555-0183  tnowak@nowak.example            Toronto
Priya       Raman        Bayline Mechanical              Subcontractor  Project Manager          905-555-0142  priya@bayline.example           Burlington
Raj         Subramaniam  Electrical Safety Authority     Authority      Inspector                877-555-0190  raj.subramaniam@safety.example  Mississauga
`;

/**
 * A title also becomes a file name and PDF text, so keep slashes, backslashes and unpaired
 * parentheses out of it.
 */
const documents = `
title                                      version  tags           days
Stipulated price contract, signed by both  1        signed, final  -210
Supplementary conditions                   3        approved       -205
Performance, labour and material bonds     1        surety         -200
`;

/** A page that says which document it stands for. */
function writeDocument(title: string): Partial<Saved<'documents'>> {
  // The file goes into the app's own data folder. The recursive option creates missing parents and
  // accepts a folder that already exists, so the function can run once per document and on later
  // fills.
  const folder = join(desktop().folders.userData, 'Contracts');
  mkdirSync(folder, { recursive: true });
  const filename = `${title}.pdf`;
  // PDF measures from the bottom left corner in points, 72 to the inch. The text therefore starts
  // one inch from the left edge, and a `y` of 700 is near the top of the page. The text is placed
  // between the parentheses unescaped.
  const line = (y: number, size: number, text: string) => `BT /F ${size} Tf 72 ${y} Td (${text}) Tj ET`;
  const content = [line(700, 18, title), line(670, 12, 'Maple Grove School: a sample document')].join('\n');
  // 612 by 792 points is a US Letter page.
  const pdf = pdfOf([{ entries: '/MediaBox [0 0 612 792]', content }]);
  writeFileSync(join(folder, filename), pdf);
  // The returned title includes ".pdf", so the record shows the file name rather than the bare
  // title from the table. The size is the length of the data just written.
  return { title: filename, filename, file_path: join(folder, filename), file_size: pdf.length };
}

type Days = { days: number };
/**
 * Shared by the RFI and submittal tables, which is why both reply columns are optional.
 */
type Reviewed = { sent: number; answered?: number | 'no'; reviewed?: number | 'no' };

export default async function fillDocuments({ api, day, projects }: Sample) {
  const project_id = projects.school;
  // Tests the type rather than truthiness so that 0 still means today. "no" and a missing value
  // both become null.
  const dayOrNone = (days?: number | 'no') => (typeof days === 'number' ? day(days) : null);
  for (const { sent, answered, ...rfi } of textTable<Saved<'rfis'> & Reviewed>(rfis)) {
    // Replies are due a week after sending. RFI-011 was answered on its due day, RFI-012 four days
    // late, and RFI-013, sent 10 days ago without an answer, is three days overdue.
    const dates = { submitted_date: day(sent), due_date: day(sent + 7), responded_date: dayOrNone(answered) };
    const parties = { submitted_by: 'Dana Okafor', submitted_to: ARCHITECT, submitted_to_email: 'karen@whitfield.example' };
    const question = `${rfi.subject}: drawing ${rfi.drawing_reference} and the specification disagree. Please confirm which governs.`;
    await data(api.saveRFI({ ...rfi, ...dates, ...parties, project_id, question }));
  }
  for (const { sent, reviewed, ...submittal } of textTable<Saved<'submittals'> & Reviewed>(submittals)) {
    await data(api.saveSubmittal({ ...submittal, project_id, submitted_date: day(sent), reviewed_date: dayOrNone(reviewed) }));
  }
  // Collects the ids in table order, so index 1 below is the ceiling coordination meeting.
  const meetingIds: number[] = [];
  for (const { days, ...meeting } of textTable<Saved<'meeting_minutes'> & Days>(meetings)) {
    const attendees = 'Dana Okafor, Luc Tremblay, Karen Whitfield, Priya Raman';
    meetingIds.push((await data(api.saveMeeting({ ...meeting, project_id, attendees, date: day(days), time: '09:00' }))).id);
  }
  for (const { days, ...item } of textTable<Saved<'action_items'> & Days>(actionItems)) {
    // The offset is the due date here: the open item at -2 is already late, while the one at 4
    // still has time.
    await data(api.saveActionItem({ ...item, project_id, meeting_id: meetingIds[1], due_date: day(days) }));
  }
  for (const { days, ...letter } of textTable<Saved<'correspondence'> & Days>(letters)) {
    // The deadline is ten days after the letter, so the email of yesterday needs a reply in nine
    // days. Other letters get neither field.
    const response = letter.status === 'Unread' ? { response_required: 1, response_due: day(days + 10) } : {};
    await data(
      api.saveCorrespondence({ ...letter, ...response, project_id, date: day(days), body: `${letter.subject}.\nDetails are enclosed.` }),
    );
  }
  for (const contact of textTable<Saved<'contacts'>>(contacts)) await data(api.saveContact({ ...contact, project_id }));
  for (const { days, title, ...document } of textTable<Saved<'documents'> & Days & { title: string }>(documents)) {
    const filed = { folder: 'Contracts', type: 'Contracts', uploaded_by: 'Dana Okafor', issued_date: day(days) };
    // The arguments are evaluated before the call, so the PDF is on disk by the time
    // `saveDocument` receives its path. The fields from `writeDocument` are spread after the row
    // and win over columns of the same name.
    await data(api.saveDocument({ ...document, ...filed, ...writeDocument(title), project_id }));
  }
}
