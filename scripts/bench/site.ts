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
import { showModule, startSampleApplication } from '../../tests/support/sample-application.ts';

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
const picture = await sharp(coarse).resize(4000, 3000).jpeg({ quality: 72 }).toBuffer();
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
try {
  const { page } = application;
  const started = performance.now();
  await showModule(page, 'site-photos');
  await page.waitForFunction(count => {
    const images = [...document.querySelectorAll<HTMLImageElement>('.site-photos img')];
    return images.length === count && images.slice(0, 20).every(image => image.naturalWidth > 0);
  }, PHOTOS);
  report(`Gallery of ${PHOTOS} photos of ${(picture.length / 2 ** 20).toFixed(1)} MB shown`, performance.now() - started, 500, 'ms');

  for (let index = 0; index < PHOTOS; index += 10) await page.locator('.site-photos img').nth(index).scrollIntoViewIfNeeded();
  const browser = await page.context().browser()!.newBrowserCDPSession();
  const { processInfo } = await browser.send('SystemInfo.getProcessInfo');
  const megabytes = (pid: number) => Number(/VmRSS:\s+(\d+)/.exec(readFileSync(`/proc/${pid}/status`, 'utf8'))?.[1]) / 1024;
  const renderers = processInfo.filter(({ type }) => type === 'renderer').map(({ id }) => megabytes(id));
  report('Memory of the window after scrolling through them', Math.max(...renderers), 400, 'MB');
} finally {
  await application.close();
}
