// The formula sheet, an import of 5,000 rows and the rate library's search.
import { readdirSync, statSync } from 'node:fs';
import { join } from 'node:path';
import ExcelJS from 'exceljs';
import { build } from 'rolldown';
import { insertRow } from '../../src/service/core/writer.ts';
import { showModule, startSampleApplication } from '../../tests/support/sample-application.ts';
import { report, reportTimes, timesOf } from '../measure.ts';

/**
 * In milliseconds, taken off each measured search: 150 ms from key to result counts as 30.
 */
const SEARCH_PAUSE = 120;

/**
 * Rows and columns count from 0 here but from 1 in the formulas: row 0, column 0 is A1.
 */
interface Engine {
  getCellValue(address: { row: number; col: number }): unknown;
  setCellContent(address: { row: number; col: number }, content: number): void;
}

async function measureFormulas(): Promise<void> {
  // Bundled, as in the program: the loader of this script slows every call of an imported function.
  const input = 'src/ui/modules/estimating/sheet/engine.ts';
  const { output } = await build({ input, output: { format: 'iife', name: 'bundle' }, write: false });
  const { SheetEngine } = new Function(`${output[0].code}; return bundle`)() as { SheetEngine: new (contents: unknown[][]) => Engine };
  // One number and five formulas, so 1,000 rows make 5,000 formulas. Row 4 with A1 = 1: B is 4.4,
  // C is 1, D is 16, E is 21.4, and F looks up 5 in the first five rows, finds 1 in C5 and gives
  // 22.4.
  const lineOf = (row: number) => [
    row,
    `=A${row}*$A$1*1.1`,
    `=ROUNDUP(B${row}/32,0)`,
    `=IF(C${row}>10,C${row}*14.5,C${row}*16)`,
    `=SUM(B${row}:D${row})`,
    `=VLOOKUP(MOD(A${row},5)+1,$A$1:$C$5,3,FALSE)+E${row}`,
  ];
  const engine = new SheetEngine(Array.from({ length: 1000 }, (_, index) => lineOf(index + 1)));
  const durations = timesOf(21, () => {
    // Column B of each row refers to A1, and the other formulas build on B. The value has to stay
    // 1, because the lookup searches A1 to A5 for 1 to 5.
    engine.setCellContent({ row: 0, col: 0 }, 1);
    for (let row = 0; row < 1000; row++) {
      // Column 0 holds plain numbers and is left out. Reading each result makes sure that it is
      // there, and an error value in place of a number ends the run.
      for (let col = 1; col < 6; col++) if (typeof engine.getCellValue({ row, col }) !== 'number') throw new Error('A formula failed');
    }
  });
  reportTimes('5,000 formulas worked out again', durations, 50);
}

await measureFormulas();
/**
 * Relative to the working directory; the interface must have been built before, or there is no
 * file to measure.
 */
const assets = 'dist/ui/assets';
// Files of earlier builds stay for a day.
const [sheetCode] = readdirSync(assets)
  .filter(name => /^sheet-view-.*\.js$/.test(name))
  .map(name => statSync(join(assets, name)))
  .sort((a, b) => b.mtimeMs - a.mtimeMs);
report("The sheet's code", sheetCode.size / 1000, 250, 'kB');

const workbook = new ExcelJS.Workbook();
/**
 * Quantities go from 0 to 89 and start again, so item 91 has 0 like item 1. The order of the
 * values follows the headings in the next statement.
 */
const lines = Array.from({ length: 5000 }, (_, index) => [`Item ${index + 1}`, index % 90, 'sqft', 1.25, 2.5]);
workbook.addWorksheet('Takeoff').addRows([['Name', 'Qty', 'Unit', 'Labour', 'Material'], ...lines]);

let project = 0;
const application = await startSampleApplication({
  fill() {
    project = insertRow('projects', { name: 'Bench' }).id;
    // The import goes into this estimate, which has no lines yet: the first line row to appear
    // must come from the import.
    insertRow('estimates', { project_id: project, name: 'Empty' });
  },
  get project() {
    return project;
  },
});
const { page } = application;

/** The time from a statement until a condition holds and is painted, measured in the window. */
const timeUntil = (statement: string, condition: string) =>
  page.evaluate<number>(`new Promise(done => {
    const started = performance.now();
    const observer = new MutationObserver(() => {
      if (!(${condition})) return;
      observer.disconnect();
      requestAnimationFrame(() => setTimeout(() => done(performance.now() - started)));
    });
    observer.observe(document.body, { childList: true, subtree: true });
    ${statement};
  })`);

try {
  await page.setViewportSize({ width: 1366, height: 768 });
  await showModule(page, 'estimating');
  await page.locator('.estimating').getByText('Empty', { exact: true }).click();
  await page.getByRole('button', { name: 'Tools' }).click();
  await page.getByRole('menuitem', { name: 'Import Excel / CSV takeoff' }).click();
  // The wait for the file chooser starts along with the click; begun after it, the wait could miss
  // the event.
  const [chooser] = await Promise.all([page.waitForEvent('filechooser'), page.getByRole('button', { name: 'Browse Excel' }).click()]);
  await chooser.setFiles({ name: 'takeoff.xlsx', mimeType: 'application/zip', buffer: Buffer.from(await workbook.xlsx.writeBuffer()) });
  // With this text the file has been read, so the time that follows leaves out the parsing of the
  // workbook.
  await page.getByText('5000 components ready to import').waitFor();
  const importing = await timeUntil("document.querySelector('.modal .button.main').click()", "document.querySelector('.line-row')");
  report('5,000 rows from "Import" to the painted worksheet', importing, 1000);
  await page.keyboard.press('Control+s');
  // The save is over before the library opens, so it cannot add to the times of the search.
  await page.locator('.save-state', { hasText: /^Saved/ }).waitFor();

  await showModule(page, 'price-library');
  await page.locator('.price-library .editable').first().waitFor();
  const durations: number[] = [];
  // Each text replaces the one before, as the field's content is selected first. The list imitates
  // typing a word key by key, then starting another.
  for (const text of ['c', 'ce', 'cem', 'p', 'pa', 'pan', 'r', 'ro', 'roo', 's', 'st']) {
    const type = `const field = document.querySelector('[aria-label="Search rates…"]');
      field.select(); field.focus(); document.execCommand('insertText', false, '${text}')`;
    durations.push((await timeUntil(type, "!document.querySelector('.price-library .count svg')")) - SEARCH_PAUSE);
  }
  reportTimes("A key in the library's search, after the pause", durations, 30);
} finally {
  await application.close();
}
