// The import of large sheets beside pdftoppm and vips, what other calls feel of it, and the frames of the takeoff view.
import { fork, spawnSync } from 'node:child_process';
import { randomBytes } from 'node:crypto';
import { once } from 'node:events';
import { mkdtempSync, readdirSync, readFileSync, rmSync, statSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setTimeout as sleep } from 'node:timers/promises';
import { setFlagsFromString } from 'node:v8';
import { runInNewContext } from 'node:vm';
import type { Page } from 'playwright-core';
import type { PointPair } from '../../src/contract/tile.ts';
import { insertRow } from '../../src/service/core/writer.ts';
import type { PageJob } from '../../src/service/drawings/pdf-process.ts';
import { data } from '../../tests/support/answer.ts';
import { buildPdfReader, pdfOf } from '../../tests/support/drawing.ts';
import { scannedSheet, vectorSheet } from '../../tests/support/heavy-drawing.ts';
import { callService, showModule, startSampleApplication } from '../../tests/support/sample-application.ts';
import { startService } from '../../tests/support/service.ts';
import { report } from '../measure.ts';

const MB = 2 ** 20;
/**
 * Holds the PDFs, the tiles of both sides and the data of the service, and is removed after the
 * last step.
 */
const folder = mkdtempSync(join(tmpdir(), 'hbk-bench-'));

function write(name: string, content: Buffer): string {
  writeFileSync(join(folder, name), content);
  return join(folder, name);
}

/**
 * Only the WebP files count, at any depth, so that other files beside the tiles do not distort the
 * comparison.
 */
const bytesIn = (path: string) =>
  readdirSync(path, { recursive: true, encoding: 'utf8' })
    .filter(name => name.endsWith('.webp'))
    .reduce((sum, name) => sum + statSync(join(path, name)).size, 0);

/**
 * Processor seconds rather than elapsed ones, the peak memory in units of 1024 KB, and the size of
 * the tiles on disk.
 */
interface Cost {
  seconds: number;
  megabytes: number;
  bytes: number;
}

/** The child reports what it has used as it ends. */
const USAGE =
  "import{writeSync}from'node:fs';process.on('SIGTERM',()=>{writeSync(1,JSON.stringify(process.resourceUsage()));process.exit()})";

/** Runs one child of the import until it has opened the file and done its job, if it has one. */
async function childCost(script: string, pdf: string, job?: PageJob): Promise<Omit<Cost, 'bytes'>> {
  // `--import` loads the usage report before the script itself, so its SIGTERM handler is in place
  // from the start. `silent` gives this process the child's output as a pipe, from which the
  // report is read below.
  const child = fork(`dist/service/${script}`, [pdf], { execArgv: ['--import', `data:text/javascript,${USAGE}`], silent: true });
  await once(child, 'message');
  if (job) {
    child.send(job);
    const [reply] = await once(child, 'message');
    if (reply.error) throw new Error(reply.error);
  }
  // On Linux the peak in `resourceUsage` includes that of this process at the fork.
  const peak = /VmHWM:\s*(\d+)/.exec(process.platform === 'linux' ? readFileSync(`/proc/${child.pid}/status`, 'utf8') : '')?.[1];
  // `kill` sends SIGTERM, which makes the child print its usage and exit. The peak has to be read
  // before this, since the entry in `/proc` goes away with the process.
  child.kill();
  const usage = JSON.parse(String(await once(child.stdout!, 'data'))) as NodeJS.ResourceUsage;
  // Processor times come in microseconds, and both `VmHWM` and `maxRSS` in kilobytes. Where there
  // is no `/proc`, `peak` is undefined and `maxRSS` takes its place.
  return { seconds: (usage.userCPUTime + usage.systemCPUTime) / 1e6, megabytes: Number(peak ?? usage.maxRSS) / 1024 };
}

/** The two children run one after the other, as pdftoppm and vips do. */
async function ourCost(pdf: string, dpi: number): Promise<Cost> {
  // A new folder for each run, so that `bytesIn` does not count the tiles of another sheet or
  // resolution.
  const staging = mkdtempSync(join(folder, 'ours-'));
  const units = await childCost('user-units.js', pdf);
  const tiles = await childCost('ingest.js', pdf, { pageIndex: 0, dpi, userUnit: 1, staging, folder: '1', logPath: join(folder, 'log') });
  // The seconds add up, but the children never run at the same time, so the larger peak counts: 90
  // MB and 160 MB make 160 MB.
  return { seconds: units.seconds + tiles.seconds, megabytes: Math.max(units.megabytes, tiles.megabytes), bytes: bytesIn(staging) };
}

/** Runs a command and prints its processor seconds and peak kilobytes. */
const MEASURE = `import resource, subprocess, sys
subprocess.run(sys.argv[1:], check=True)
used = resource.getrusage(resource.RUSAGE_CHILDREN)
print(used.ru_utime + used.ru_stime, used.ru_maxrss)`;

/** Undefined where the tools are not installed. */
function peerCost(pdf: string, dpi: number): Cost | undefined {
  const out = mkdtempSync(join(folder, 'peer-'));
  // The order matters: pdftoppm writes `page.ppm`, which vips then cuts into tiles. `-singlefile`
  // keeps the page number out of that name.
  const commands = [
    ['pdftoppm', '-cropbox', '-singlefile', '-r', String(dpi), pdf, 'page'],
    'vips dzsave page.ppm tiles --tile-size 512 --overlap 0 --depth onetile --suffix .webp[Q=80,effort=2]'.split(' '),
  ];
  const cost = { seconds: 0, megabytes: 0 };
  for (const command of commands) {
    // Every command gets a Python process of its own, because `RUSAGE_CHILDREN` covers all
    // children that a process has waited for. `VIPS_CONCURRENCY` holds vips to one thread.
    const { status, stdout } = spawnSync('python3', ['-c', MEASURE, ...command], {
      cwd: out,
      env: { ...process.env, VIPS_CONCURRENCY: '1' },
    });
    // The status is null if Python cannot be started, and not 0 if the command is missing or
    // fails, as `check=True` then raises an error. Either way there is nothing to compare with.
    if (status !== 0) return undefined;
    const [seconds, kilobytes] = String(stdout).split(' ').map(Number) as [number, number];
    cost.seconds += seconds;
    cost.megabytes = Math.max(cost.megabytes, kilobytes / 1024);
  }
  rmSync(join(out, 'page.ppm'));
  return { ...cost, bytes: bytesIn(out) };
}

async function compareImports(): Promise<void> {
  const costText = ({ seconds, megabytes, bytes }: Cost) =>
    `${seconds.toFixed(1)} s, ${megabytes.toFixed(0)} MB, ${(bytes / MB).toFixed(1)} MB of tiles`;
  for (const [kind, sheet] of Object.entries({ vector: vectorSheet(1), scan: await scannedSheet(1) })) {
    const pdf = write(`${kind}.pdf`, pdfOf([sheet]));
    for (const dpi of [200, 300]) {
      const ours = await ourCost(pdf, dpi);
      const peer = peerCost(pdf, dpi);
      console.log(`${kind} at ${dpi} dpi: ${costText(ours)}; pdftoppm and vips: ${peer ? costText(peer) : 'not installed'}`);
      // Without the tools only our own cost is printed, and no limit is applied.
      if (!peer) continue;
      // Ratios rather than absolute figures, so the limits do not depend on the speed of the
      // machine. 120 MB against 300 MB gives 0.4, which is within the 0.5 allowed at 300 dpi.
      report('  processor time', ours.seconds / peer.seconds, 1, 'times theirs');
      report('  peak memory', ours.megabytes / peer.megabytes, dpi === 300 ? 0.5 : 1, 'times theirs');
      report('  bytes of tiles', ours.bytes / peer.bytes, 1.3, 'times theirs');
    }
  }
}

// V8 puts `gc` only into contexts created after the flag has been set. The current global object
// does not get it, so the function is fetched from a new context.
setFlagsFromString('--expose-gc');
const collectGarbage = runInNewContext('gc') as () => void;

async function measureService(): Promise<void> {
  const set = write('set.pdf', pdfOf(Array.from({ length: 8 }, (_, page) => vectorSheet(page))));
  // Random bytes cannot be compressed, so the file really reaches about 200 MB.
  const large = write('large.pdf', pdfOf([{ ...vectorSheet(1), picture: { entries: '', bytes: randomBytes(200 * MB) } }]));
  const service = await startService({ userData: folder });
  // One call before anything is measured, so that whatever a first call costs does not count
  // towards the import.
  await service.api.tile.getQualityPresets();

  async function whileRunning(name: string, start: () => Promise<unknown>): Promise<void> {
    // The garbage from making the PDFs would hide any growth, and slow down each fork.
    collectGarbage();
    await sleep(500);
    const before = process.memoryUsage.rss();
    let [longest, largest, isRunning] = [0, before, true];
    const started = performance.now();
    // The flag falls on success and on failure alike, so the loop below ends in both cases. The
    // `await` after the loop then passes a failure on.
    const work = start().finally(() => {
      isRunning = false;
    });
    while (isRunning) {
      const asked = performance.now();
      await sleep(5);
      await service.api.getPermits(1);
      // The 5 ms of the pause are taken off, but a pause that lasts longer because the thread is
      // busy still counts: 48 ms in all are a wait of 43 ms.
      longest = Math.max(longest, performance.now() - asked - 5);
      largest = Math.max(largest, process.memoryUsage.rss());
    }
    await work;
    report(`Longest wait of a call during the ${((performance.now() - started) / 1000).toFixed(1)} s of ${name}`, longest, 50);
    // The service runs in this process, so its memory is what grows here. What the child processes
    // use is not included.
    report(`Growth of the service during ${name}`, (largest - before) / MB, 50, 'MB');
  }

  await whileRunning('the import of 8 sheets', () =>
    data(service.api.tile.createProject({ pdfPath: set, projectPath: join(folder, 'set.tkdraw') })),
  );
  await whileRunning('the upload of 200 MB', async () => {
    const answer = await service.api.drawings.uploadSet(1, large);
    if (!answer.ok) throw new Error(answer.error);
  });
  await service.api.tile.closeProject();
  service.close();
}

/**
 * One entry in `frames` for each animation callback, with its script time and the tiles drawn
 * during it. `fetched` holds the addresses sent to workers, repeats included.
 */
interface Counters {
  frames: { time: number; tiles: number }[];
  fetched: string[];
}
declare const counters: Counters;

/** Times every frame, and counts the tiles drawn and asked for. */
function installCounters(): void {
  // The wrappers below look up the lists through this object each time. `untilAtRest` can
  // therefore start afresh by putting new lists into it, without installing the wrappers again.
  const counted: Counters = { frames: [], fetched: [] };
  Object.assign(window, { counters: counted });
  let tiles = 0;
  const { drawArrays } = WebGL2RenderingContext.prototype;
  // A function rather than an arrow, as `this` has to be the WebGL context on which the original
  // method is then called.
  WebGL2RenderingContext.prototype.drawArrays = function (...args) {
    tiles++;
    drawArrays.apply(this, args);
  };
  const { postMessage } = Worker.prototype;
  Worker.prototype.postMessage = function (request: { url: string }) {
    counted.fetched.push(request.url);
    postMessage.call(this, request);
  };
  const request = window.requestAnimationFrame;
  // Returns the handle of the original request, so that cancelling a frame still works. The tile
  // count starts at 0 before each callback and so belongs to that frame alone.
  window.requestAnimationFrame = callback =>
    request(now => {
      const started = performance.now();
      tiles = 0;
      callback(now);
      counted.frames.push({ time: performance.now() - started, tiles });
    });
}

/** The frames and fetches from the start of the action until none has come for two seconds; undefined when the view never comes to rest. */
async function untilAtRest(page: Page, action: () => Promise<unknown>): Promise<Counters | undefined> {
  await page.evaluate(() => void Object.assign(counters, { frames: [], fetched: [] }));
  await action();
  // `before` starts at -1, so even a view without a single frame is watched for one pause of two
  // seconds. After 90 rounds, about three minutes, the function gives up.
  for (let round = 0, before = -1; round < 90; round++) {
    const now = await page.evaluate(() => counters);
    if (now.frames.length === before) return now;
    before = now.frames.length;
    await sleep(2000);
  }
  return undefined;
}

/**
 * The middle of the sorted times, or the upper of the two middle ones: with four frames the third.
 * One slow frame does not move it.
 */
const medianTime = ({ frames }: Counters) => frames.map(({ time }) => time).sort((a, b) => a - b)[frames.length >> 1]!;
/**
 * Twelve requests for ten different addresses give 2.
 */
const repeats = ({ fetched }: Counters) => fetched.length - new Set(fetched).size;

async function measureWindow(): Promise<void> {
  // Set while the sample data is filled in, and needed again when the window opens the same
  // project.
  let projectPath = '';
  const application = await startSampleApplication({
    async fill({ api, userData }) {
      insertRow('projects', { name: 'School' });
      const pdfPath = join(userData, 'plans.pdf');
      writeFileSync(pdfPath, pdfOf([vectorSheet(1), vectorSheet(2)]));
      projectPath = join(userData, 'plans.tkdraw');
      const { key } = await data(api.tile.createProject({ pdfPath, projectPath, dpiHigh: 300 }));
      await api.tile.calibrate(key, 2, { unitsPerFoot: 9 });
      for (let room = 0; room < 500; room++) {
        // 25 rooms to a row and 20 rows, 108 units apart. A room is 100 wide and at most 100 high,
        // so none overlap. Room 27 starts at 144 + 2 × 108 = 360 and 180 + 108 = 288, and its
        // right side is 60 + 27 = 87 high.
        const [x, y] = [144 + (room % 25) * 108, 180 + Math.floor(room / 25) * 108];
        const points: PointPair[] = [
          [x, y],
          [x + 100, y],
          [x + 100, y + 60 + (room % 40)],
          [x, y + 100],
        ];
        await api.tile.insertObject(key, { pageId: 2, kind: 'area', points });
      }
      await api.tile.closeProject();
    },
  });
  const { page } = application;
  // Turns a view that never rests into an error, so that the figures below are not taken from an
  // unfinished action.
  const rest = async (action: () => Promise<unknown>) =>
    (await untilAtRest(page, action)) ?? Promise.reject(new Error('The view never came to rest'));
  const wiggle = async () => {
    // Goes back and forth between 700 and 704, so the view hardly moves from its place. With the
    // 30 ms pauses, the 40 steps spread over at least 1.2 seconds.
    for (let step = 0; step < 40; step++) await page.mouse.move(700 + (step % 2) * 4, 600).then(() => sleep(30));
  };
  const pan = () =>
    page.mouse
      .down({ button: 'middle' })
      .then(wiggle)
      .then(() => page.mouse.up({ button: 'middle' }));
  const zoomTo = async (percent: number) => {
    // Turns the wheel in the smallest steps and reads the label after each. It only goes in one
    // direction: if the label already shows the percentage or more, nothing happens.
    while (Number.parseInt(await page.getByLabel('Zoom', { exact: true }).innerText(), 10) < percent) await page.mouse.wheel(0, -1);
  };
  try {
    // The window is larger than the view by its ribbon and panels.
    await page.setViewportSize({ width: 2280, height: 1400 });
    await callService(page, 'tile.openProject', projectPath);
    await showModule(page, 'drawings');
    // The wrappers must be in place before the takeoff tab opens, or its first tiles would not be
    // counted. A reload of the page would remove them.
    await page.evaluate(installCounters);
    const opening = await rest(() => page.getByRole('tab', { name: 'Takeoff' }).click());
    report('Fetched twice on opening a page', repeats(opening), 0, `of ${opening.fetched.length} tiles`);
    report('Drawn by an idle view', (await rest(() => sleep(500))).frames.length, 0, 'frames');
    // Frames as such are allowed here, but none of them may draw tiles again.
    report('Drawn with tiles while the pointer moves', (await rest(wiggle)).frames.filter(({ tiles }) => tiles > 0).length, 0, 'frames');

    // Zooming comes to rest before the pan starts, so its frames do not enter the median.
    await rest(() => zoomTo(105));
    const panned = await rest(pan);
    report(`Script time of a frame with ${panned.frames.at(-2)?.tiles} tiles`, medianTime(panned), 2);
    // The 500 areas lie on page 2, while the measurement before ran on page 1, which has none.
    await rest(() => page.getByLabel('Page', { exact: true }).selectOption('Page 2'));
    report('Script time of a frame with 500 labelled areas', medianTime(await rest(pan)), 8);

    await rest(() => page.getByLabel('Page', { exact: true }).selectOption('Page 1'));
    await page.setViewportSize({ width: 4200, height: 2480 });
    // Goes back to the whole page first, because `zoomTo` cannot make the view smaller.
    await page.getByRole('button', { name: 'Fit page' }).click();
    await page.mouse.move(1800, 1100);
    const large = await rest(() => zoomTo(209));
    console.log(`A view of 3840 × 2160 came to rest with ${large.frames.at(-1)?.tiles} tiles, after ${large.fetched.length} fetches`);
  } finally {
    await application.close();
  }
}

buildPdfReader();
/**
 * The keys are the names that the command line accepts. Without a name every step runs, one after
 * the other in this order.
 */
const steps = { import: compareImports, service: measureService, window: measureWindow };
// One of them alone: npm run bench -- drawings window
for (const [name, step] of Object.entries(steps)) if ((process.argv[2] ?? name) === name) await step();
rmSync(folder, { recursive: true, force: true });
