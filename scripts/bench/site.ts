// The payroll export over a year of punches of 200 workers, and the gallery of 200 photos of 3 MB in a real browser.
import { readFileSync } from 'node:fs';
import { loadavg } from 'node:os';
import sharp from 'sharp';
import type { Punch } from '../../src/contract/labour.ts';
import { overtimeRuleFor } from '../../src/rules/labour/overtime.ts';
import { buildPayrollPeriod } from '../../src/rules/labour/payroll.ts';
import { rowById } from '../../src/service/core/database.ts';
import { insertRow } from '../../src/service/core/writer.ts';
import { payrollDetailCsv, payrollHoursCsv } from '../../src/ui/modules/time-clock/payroll-files.ts';
import { data } from '../../tests/support/answer.ts';
import { connect } from '../../tests/support/application.ts';
import { startSampleApplication } from '../../tests/support/sample-application.ts';

const WORKERS = 200;
const PHOTOS = 200;

function report(label: string, value: number, limit: number, unit: string): void {
  console.log(`${label}: ${value.toFixed(0)} ${unit} (at most ${limit} ${unit}; load ${loadavg()[0].toFixed(1)})`);
  if (!(value <= limit)) process.exitCode = 1;
}

const punches: Punch[] = [];
for (let day = 0; day < 365; day++) {
  const at = (hour: number) => new Date(2026, 0, 5 + day, hour).toISOString();
  for (let worker = 0; worker < WORKERS && day % 7 < 5; worker++) {
    const times = { clock_in: at(7), clock_out: at(15 + (worker % 4)), breaks: [{ start: at(11), end: at(12) }] };
    punches.push({
      id: punches.length,
      status: 'completed',
      worker_name: `Worker ${worker}`,
      trade: 'Carpenter',
      project_name: 'Tower',
      ...times,
    });
  }
}
const exports = Array.from({ length: 5 }, () => {
  const started = performance.now();
  const period = buildPayrollPeriod(punches, { periodStart: '2026-06-07', periodDays: 14, rule: overtimeRuleFor('BC') })!;
  const lines = (payrollHoursCsv(period) + payrollDetailCsv(period)).split('\n').length;
  if (lines < WORKERS * 10) throw new Error('The export is incomplete');
  return performance.now() - started;
});
report(`Payroll export of a fortnight out of ${punches.length} punches, slowest of 5`, Math.max(...exports), 300, 'ms');

// Coarse noise, so that the thumbnail is as heavy as that of a real photo.
const noise = { type: 'gaussian', mean: 128, sigma: 50 } as const;
const coarse = await sharp({ create: { width: 800, height: 600, channels: 3, background: 'gray', noise } })
  .png()
  .toBuffer();
const picture = await sharp(coarse).resize(4000, 3000).jpeg({ quality: 82 }).toBuffer();
const application = await startSampleApplication({
  async fill({ api }) {
    const project_id = insertRow('projects', { name: 'Tower' }).id;
    const photo_path = `data:image/jpeg;base64,${picture.toString('base64')}`;
    const first = await data(api.saveSitePhoto({ project_id, photo_path }));
    const thumbnail = Buffer.from(rowById('site_photos', first.id)!.thumbnail_path!.split(',')[1], 'base64');
    for (let index = 1; index < PHOTOS; index++) {
      // Each is a picture of its own, or the browser would decode one for all.
      const turned = await sharp(thumbnail).modulate({ hue: index }).webp({ quality: 70 }).toBuffer();
      insertRow('site_photos', {
        project_id,
        photo_path,
        thumbnail_path: `data:image/webp;base64,${turned.toString('base64')}`,
        scope: `Scope ${index % 9}`,
      });
    }
  },
});

/** Runs in the window, late enough for the browser driver to have left: it would be sent a copy of every answer. */
async function showGallery(count: number): Promise<void> {
  const frame = () => new Promise(requestAnimationFrame);
  const tiles = () => [...document.querySelectorAll('.site-photos .picture')];
  await new Promise(resolve => setTimeout(resolve, 2000));
  const started = performance.now();
  const socket = new WebSocket(`ws://${location.host}/socket${location.search}`);
  socket.onopen = () => socket.send(JSON.stringify([1, 'navigateTo', ['site-photos']]));
  const isDrawn = (tile: Element) => tile.querySelector('img')?.naturalWidth;
  const isInSight = (tile: Element) => tile.getBoundingClientRect().top < tile.closest('ul')!.getBoundingClientRect().bottom;
  while (!tiles().length || !tiles().filter(isInSight).every(isDrawn)) await frame();
  await frame();
  const shown = performance.now() - started;
  // The gallery adds tiles as the last one scrolls into view.
  for (let index = 0; index < count; index++) {
    while (!tiles()[index]) await frame();
    const tile = tiles()[index];
    tile.scrollIntoView();
    while (!isDrawn(tile)) await frame();
  }
  localStorage.setItem('bench', String(shown));
}

try {
  await application.page.evaluate(`void (${showGallery})(${PHOTOS})`);
  await application.page.context().browser()!.close();
  await new Promise(resolve => setTimeout(resolve, 6000));
  const driver = await connect(application.userData);
  const shown = await driver
    .contexts()[0]
    .pages()[0]
    .waitForFunction(() => localStorage.getItem('bench'));
  report(`Gallery of ${PHOTOS} photos of ${(picture.length / 2 ** 20).toFixed(1)} MB shown`, Number(await shown.jsonValue()), 500, 'ms');

  const { processInfo } = await (await driver.newBrowserCDPSession()).send('SystemInfo.getProcessInfo');
  const statuses = processInfo.filter(({ type }) => type === 'renderer').map(({ id }) => readFileSync(`/proc/${id}/status`, 'utf8'));
  const megabytes = (name: string) =>
    Math.max(...statuses.map(status => Number(new RegExp(`${name}:\\s+(\\d+)`).exec(status)?.[1]) / 1024));
  // The browser's program files are mapped into every one of its processes, and are in memory once.
  const shared = megabytes('RssFile');
  report(
    `Memory of the window after scrolling through them, besides ${shared.toFixed(0)} MB of shared program files`,
    megabytes('VmRSS') - shared,
    400,
    'MB',
  );
  await driver.close();
} finally {
  await application.close();
}
