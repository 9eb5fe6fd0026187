/*
 * Draws simple floor plans as PDF files, uploads them as drawing sets, marks up one sheet and
 * builds a takeoff project on the architectural set. Plan and takeoff are both described in feet
 * from the building's top left corner and pass through `onPage`, so the measured shapes land on
 * the drawn walls. The PDF reader is built before the first upload, and the takeoff project is
 * closed after the last object is inserted.
 */
import { mkdirSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import type { PointPair } from '../../../src/contract/tile.ts';
import { desktop } from '../../../src/service/core/desktop.ts';
import { DEFAULT_CONDITIONS, withCondition } from '../../../src/ui/modules/drawings/takeoff/plane/conditions.ts';
import { data } from '../answer.ts';
import { buildPdfReader, type PdfPage, pdfOf } from '../drawing.ts';
import type { Sample } from '../sample.ts';

/** 24 × 18 inches at 1/8" = 1'. */
const [WIDTH, HEIGHT, POINTS_PER_FOOT] = [1728, 1296, 9];

/** A place on the plan, in feet from the building's top left corner, as page coordinates. */
const onPage = (x: number, y: number): PointPair => [170 + x * POINTS_PER_FOOT, 260 + y * POINTS_PER_FOOT];

/** A wing of 128 × 70 feet: eight classrooms along a corridor. */
function floorPlan(number: string, title: string): PdfPage {
  // `onPage` counts downwards from the top, PDF upwards from the bottom, hence the subtraction.
  // The building's corner 0, 0 becomes 170, 1036.
  const point = (x: number, y: number) => `${onPage(x, y)[0]} ${HEIGHT - onPage(x, y)[1]}`;
  const line = (x1: number, y1: number, x2: number, y2: number) => `${point(x1, y1)} m ${point(x2, y2)} l S`;
  // The PDF rectangle starts at its lower left corner, which is `y + h` when feet count downwards.
  const room = (x: number, y: number, w: number, h: number) => `${point(x, y + h)} ${w * POINTS_PER_FOOT} ${h * POINTS_PER_FOOT} re S`;
  const label = (x: number, y: number, size: number, text: string) => `BT /F ${size} Tf ${point(x, y)} Td (${text}) Tj ET`;
  // Draws the sheet frame and the edge of the title strip, then leaves the pen at 6 points for the
  // outer walls.
  const content = [`2 w 30 30 ${WIDTH - 60} ${HEIGHT - 60} re S 1440 30 m 1440 ${HEIGHT - 30} l S 6 w`, room(0, 0, 128, 70)];
  for (let index = 0; index < 8; index++) {
    // Four rooms lie above the corridor and four below, with feet 30 to 40 left free between them.
    // Index 5 sits at 32, 40 and is labelled CLASSROOM 106.
    const [x, y] = [(index % 4) * 32, index < 4 ? 0 : 40];
    // Doors stand in the corridor wall and open into the room: upwards from foot 30 in the top
    // row, downwards from foot 40 in the bottom row.
    const [wall, swing] = index < 4 ? [30, -3] : [40, 3];
    content.push('2.5 w', room(x, y, 32, 30), label(x + 8, y + 10, 16, `CLASSROOM ${101 + index}`));
    content.push('0.7 w', line(x + 3, wall, x + 3, wall + swing), line(x + 3, wall + swing, x + 6, wall));
  }
  content.push(
    line(0, -8, 128, -8),
    line(0, -10, 0, -2),
    line(128, -10, 128, -2),
    label(60, -9, 18, `128'-0"`),
    label(57, 36, 16, 'CORRIDOR'),
  );
  content.push(
    label(0, 84, 26, title),
    label(0, 88, 14, `SCALE 1/8" = 1'-0"`),
    label(143, -16, 18, 'MAPLE GROVE SCHOOL'),
    label(144, 106, 56, number),
  );
  return { entries: `/MediaBox [0 0 ${WIDTH} ${HEIGHT}]`, content: content.join('\n') };
}

/**
 * Keep the architectural set last: the path left over from the upload loop is the one the takeoff
 * opens.
 */
const SETS = {
  'Structural - Issued for Construction': [floorPlan('S-201', 'FOUNDATION PLAN')],
  'Architectural - Issued for Construction Rev 2': [floorPlan('A-101', 'GROUND FLOOR PLAN'), floorPlan('A-102', 'SECOND FLOOR PLAN')],
};

/**
 * Names must match a preset in `DEFAULT_CONDITIONS`. Points are in feet, so the slab covers 64 by
 * 30, or 1920 square feet, and the wall runs along two sides for 198 feet.
 */
const TAKEOFF: [condition: string, feet: number[][]][] = [
  [
    'Concrete Slab',
    [
      [0, 0],
      [64, 0],
      [64, 30],
      [0, 30],
    ],
  ],
  [
    'Floor Tile',
    [
      [0, 30],
      [128, 30],
      [128, 40],
      [0, 40],
    ],
  ],
  [
    'Exterior Wall',
    [
      [0, 70],
      [128, 70],
      [128, 0],
    ],
  ],
  ['Door / Window', [4, 36, 68, 100].map(x => [x, 42])],
];

export default async function fillDrawings({ api, projects }: Sample) {
  buildPdfReader();
  const folder = join(desktop().folders.userData, 'Plans');
  mkdirSync(folder, { recursive: true });
  let pdfPath = '';
  for (const [name, pages] of Object.entries(SETS)) {
    pdfPath = join(folder, `${name}.pdf`);
    writeFileSync(pdfPath, pdfOf(pages));
    await api.drawings.uploadSet(projects.school, pdfPath);
  }

  // Works on the first sheet of whichever set is listed first and names it A-101, so it counts on
  // the architectural set heading the list.
  const [set] = await data(api.drawings.listSets(projects.school));
  const sheet = (await data(api.drawings.listSheets(set!.id)))[0]!.id;
  await data(api.drawings.updateSheetNumber(sheet, 'A-101', 'Floor Plans, Classroom Wing', 'Architectural'));
  // Positions are fractions of the sheet: 0.44 of 1728 is 760 points, about 65.6 feet into the
  // building, so the box falls inside classroom 103, which the comment below refers to.
  await data(api.drawings.saveMarkup(sheet, { type: 'rect', x: 0.44, y: 0.21, w: 0.15, h: 0.19, color: '#e63946', page: 1 }));
  const text = 'Millwork in 103 is on hold until the board has answered RFI-004.';
  await data(api.drawings.saveMarkup(sheet, { type: 'comment', x: 0.58, y: 0.23, text, timestamp: Date.now(), page: 1 }));
  await data(api.drawings.pinDeficiency(sheet, 0.3, 0.55, '', 1));

  const { key } = await data(api.tile.createProject({ pdfPath, projectPath: join(folder, 'Maple Grove School.tkdraw'), dpiHigh: 150 }));
  // The scale must be the one `onPage` draws with, or lengths measured on the plan would not come
  // out in feet.
  await data(api.tile.calibrate(key, 1, { unitsPerFoot: POINTS_PER_FOOT }));
  await data(api.tile.renamePage(key, 1, 'A-101 Ground Floor'));
  for (const [name, feet] of TAKEOFF) {
    const condition = DEFAULT_CONDITIONS.find(preset => preset.name === name)!;
    // These stay in top-down page coordinates, without the flip that the PDF content needs.
    const points = feet.map(([x, y]) => onPage(x!, y!));
    const meta = withCondition({}, condition);
    await data(api.tile.insertObject(key, { pageId: 1, kind: condition.type, conditionId: condition.id, points, meta }));
  }
  await data(api.tile.closeProject());
}
