// In a real browser: the exports of a time clock with a year of punches of 200 workers, and the gallery of 200 photos of 3 MB.
import { readFileSync } from 'node:fs';
import type { Browser } from 'playwright-core';
import sharp from 'sharp';
import type { Punch } from '../../src/contract/labour.ts';
import { closePunch } from '../../src/rules/labour/punches.ts';
import { rowById, run } from '../../src/service/core/database.ts';
import { insertRow } from '../../src/service/core/writer.ts';
import { data } from '../../tests/support/answer.ts';
import { connect, type RunningApplication } from '../../tests/support/application.ts';
import { startSampleApplication } from '../../tests/support/sample-application.ts';
import { report } from '../measure.ts';

const WORKERS = 200;
const PHOTOS = 200;

/** The largest page process. The browser's program files are mapped into every one of its processes, and are in memory once. */
async function windowMemory(driver: Browser): Promise<{ own: number; shared: number }> {
  const { processInfo } = await (await driver.newBrowserCDPSession()).send('SystemInfo.getProcessInfo');
  const statuses = processInfo.filter(({ type }) => type === 'renderer').map(({ id }) => readFileSync(`/proc/${id}/status`, 'utf8'));
  const megabytes = (name: string) =>
    Math.max(...statuses.map(status => Number(new RegExp(`${name}:\\s+(\\d+)`).exec(status)?.[1]) / 1024));
  return { own: megabytes('VmRSS') - megabytes('RssFile'), shared: megabytes('RssFile') };
}

/** Runs in the window: asks for a module as the ribbon would. */
function navigate(module: string): void {
  const socket = new WebSocket(`ws://${location.host}/socket${location.search}`);
  socket.onopen = () => socket.send(JSON.stringify([1, 'navigateTo', [module]]));
}

/** Runs `measure` in the window once the browser driver has left: it would be sent a copy of every answer. */
async function inWindow<Result>(
  { page, userData }: RunningApplication,
  measure: (show: typeof navigate, count: number) => Promise<Result>,
  count: number,
) {
  await page.evaluate(
    `void setTimeout(async () => localStorage.setItem('bench', JSON.stringify(await (${measure})(${navigate}, ${count}))), 2000)`,
  );
  await page.context().browser()!.close();
  for (let tries = 0; tries < 8; tries++) {
    await new Promise(resolve => setTimeout(resolve, 8000));
    const driver = await connect(userData);
    const result = await driver
      .contexts()[0]
      .pages()[0]
      .evaluate(() => localStorage.getItem('bench'));
    const memory = await windowMemory(driver);
    await driver.close();
    if (result) return { result: JSON.parse(result) as Result, memory };
  }
  throw new Error('The window did not finish');
}

/** Five days a week up to yesterday, newest first, with every field that the clock stores. */
const punches: Punch[] = [];
const site = { lat: 43.6532145, lon: -79.3831742 };
for (let daysAgo = 1; daysAgo <= 365; daysAgo++) {
  const day = new Date();
  day.setDate(day.getDate() - daysAgo);
  for (let worker = 0; worker < WORKERS && day.getDay() % 6 !== 0; worker++) {
    const at = (hour: number) => new Date(new Date(day).setHours(hour, 0, WORKERS - worker));
    const open: Punch = {
      id: at(7).getTime(),
      worker_name: `Worker ${worker}`,
      trade: 'Carpenter',
      scope: 'Formwork',
      project_id: 1,
      project_name: 'Tower',
      clock_in: at(7).toISOString(),
      clock_in_lat: site.lat,
      clock_in_lon: site.lon,
      clock_in_accuracy: 12,
      distance_from_site: 0,
      geofence_flag: false,
      breaks: [{ start: at(11).toISOString(), end: at(12).toISOString() }],
      status: 'active',
      created_at: at(7).toISOString(),
    };
    punches.push(closePunch(open, site, site, at(15 + (worker % 4))));
  }
}

/** The payroll dialog opens on its longest period, a fortnight; the list's own CSV holds the whole year. */
async function exportHours(show: typeof navigate, workers: number) {
  const frame = () => new Promise(requestAnimationFrame);
  const press = (label: string) =>
    [...document.querySelectorAll<HTMLElement>('.module-slot:not([hidden]) button, [role=dialog] button')]
      .find(button => button.textContent!.trim() === label)!
      .click();
  const shows = async (selector: string, text: string) => {
    while (!document.querySelector(selector)?.textContent?.includes(text)) await frame();
    await frame();
  };
  const timed = async (work: () => Promise<unknown>) => {
    const started = performance.now();
    await work();
    return performance.now() - started;
  };
  // The files are counted here instead of being downloaded.
  const files: Blob[] = [];
  URL.createObjectURL = file => `#${files.push(file as Blob)}`;
  HTMLAnchorElement.prototype.click = () => {};
  const download = async (label: string) => {
    const before = files.length;
    press(label);
    while (files.length === before) await frame();
  };

  const opened = await timed(async () => {
    show('time-clock');
    await shows('.module-slot:not([hidden]) tbody', 'Worker 0');
  });
  const payroll: number[] = [];
  for (let round = 0; round < 5; round++) {
    payroll.push(
      await timed(async () => {
        press('Payroll export');
        await shows('[role=dialog]', `${workers} workers`);
        await download('Download hours (CSV)');
        await download('Detail by job (CSV)');
      }),
    );
    press('Close');
    while (document.querySelector('[role=dialog]')) await frame();
  }
  const year = await timed(() => download('CSV'));
  const [detailRows, yearRows] = await Promise.all(files.slice(-2).map(async file => (await file.text()).trim().split('\n').length - 1));
  return { opened, payroll: Math.max(...payroll), year, detailRows, yearRows };
}

const timeClock = await startSampleApplication({
  fill() {
    insertRow('projects', { name: 'Tower', province: 'BC' });
    run(`insert into time_clock_store (key, data) values ('entries', ?)`, JSON.stringify(punches));
  },
});
try {
  const { result } = await inWindow(timeClock, exportHours, WORKERS);
  if (result.detailRows < WORKERS * 5 || result.yearRows !== punches.length) throw new Error('An export is incomplete');
  report(`Time clock of ${punches.length} punches shown`, result.opened);
  report(`Payroll export of ${result.detailRows} of them, from the click to both files, slowest of 5`, result.payroll, 300);
  report('CSV of the whole year', result.year);
} finally {
  await timeClock.close();
}

// Coarse noise, so that the thumbnail is as heavy as that of a real photo.
const noise = { type: 'gaussian', mean: 128, sigma: 50 } as const;
const coarse = await sharp({ create: { width: 800, height: 600, channels: 3, background: 'gray', noise } })
  .png()
  .toBuffer();
const picture = await sharp(coarse).resize(4000, 3000).jpeg({ quality: 82 }).toBuffer();
const gallery = await startSampleApplication({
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

async function showGallery(show: typeof navigate, count: number): Promise<number> {
  const frame = () => new Promise(requestAnimationFrame);
  const tiles = () => [...document.querySelectorAll('.site-photos .picture')];
  const started = performance.now();
  show('site-photos');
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
  return shown;
}

try {
  const before = await windowMemory(gallery.page.context().browser()!);
  const { result, memory } = await inWindow(gallery, showGallery, PHOTOS);
  report(`Gallery of ${PHOTOS} photos of ${(picture.length / 2 ** 20).toFixed(1)} MB shown`, result, 500);
  report('Memory of the window before the gallery', before.own + before.shared, undefined, 'MB');
  report(
    `Memory after scrolling through it, ${memory.own.toFixed(0)} MB of its own and ${memory.shared.toFixed(0)} MB of shared program files`,
    memory.own + memory.shared,
    400,
    'MB',
  );
} finally {
  await gallery.close();
}
