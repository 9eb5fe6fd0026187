// Every module in a company of 200 projects and a million rows: the time to show it, the longest call, memory, and when its code loads.
import { EventEmitter, once } from 'node:events';
import { cpSync, mkdtempSync, readFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setImmediate, setTimeout } from 'node:timers/promises';
import Socket from 'ws';
import { dispatch } from '../../src/service/core/dispatcher.ts';
import { type ModuleId, moduleIds, moduleRegistry, prefetchModules } from '../../src/ui/shell/navigation/registry.ts';
import { NO_SERVER, type RunningApplication, removeUserData } from '../../tests/support/application.ts';
import { fillEveryModule, fillLargeCompany } from '../../tests/support/large-company.ts';
import { startSampleApplication } from '../../tests/support/sample-application.ts';
import { startService } from '../../tests/support/service.ts';
import { report } from '../measure.ts';

const SHOW_MS = 1000;
const CALL_MS = 250;
const WINDOW_MB = 600;
const SERVICE_MB = 300;
const CALLS_LISTED = 8;

type Call = [method: string, args: unknown[]];
interface Shown {
  time: number;
  elements: number;
  failed: boolean;
}

/** Runs in the window. A screen counts as shown once it is drawn, waits for no code, and all its calls are answered. */
async function installProbe() {
  const ownSocket = new WebSocket(`ws://${location.host}/socket${location.search}`);
  performance.setResourceTimingBufferSize(10_000);
  const calls = new Set<string>();
  const unanswered = new Set<number>();
  const watched = new WeakSet<WebSocket>();
  const { send } = WebSocket.prototype;
  WebSocket.prototype.send = function (message) {
    if (!watched.has(this)) this.addEventListener('message', ({ data }) => unanswered.delete(Number.parseInt(data.slice(1, 12), 10)));
    watched.add(this);
    if (typeof message === 'string') {
      const [number, ...call] = JSON.parse(message);
      unanswered.add(number);
      calls.add(JSON.stringify(call));
    }
    send.call(this, message);
  };
  const slot = () => document.querySelector<HTMLElement>('.module-slot:not([hidden])');
  const tabs = () => [...(slot()?.querySelector('[role=tablist]')?.querySelectorAll<HTMLElement>('[aria-selected=false]') ?? [])];
  const views = () => [...(slot()?.querySelector('.switch')?.querySelectorAll<HTMLElement>('label:not(:has(:checked))') ?? [])];
  const frame = () => new Promise(drawn => requestAnimationFrame(() => window.setTimeout(drawn)));

  async function timeUntilShown(id: string, open: () => void): Promise<Shown> {
    const started = performance.now();
    open();
    // Two idle frames in a row: an answer is drawn a moment after it came, and may lead to further calls.
    for (let idle = 0; idle < 2; ) {
      await frame();
      const isWaiting =
        unanswered.size > 0 || slot()?.dataset.module !== id || slot()?.querySelector(':scope > .notice .spinner, .skeleton, .chart:empty');
      idle = isWaiting ? 0 : idle + 1;
      if (performance.now() - started > 20_000) throw new Error(`${id} does not come to rest`);
    }
    const time = performance.now() - started;
    return { time, elements: slot()!.querySelectorAll('*').length, failed: slot()!.querySelector(':scope > .notice') !== null };
  }

  await new Promise(opened => ownSocket.addEventListener('open', opened));
  return {
    show: (id: string) => timeUntilShown(id, () => send.call(ownSocket, JSON.stringify([1, 'navigateTo', [id]]))),
    /** The slowest of the module's other views and tabs. */
    async showTabs(id: string) {
      let slowest: (Shown & { tab: string }) | undefined;
      for (const tab of [...views(), ...tabs()]) {
        const shown = { tab: tab.textContent.replace(/\s+/g, ' '), ...(await timeUntilShown(id, () => tab.click())) };
        if (shown.failed || (!slowest?.failed && shown.time > (slowest?.time ?? 0))) slowest = shown;
      }
      return slowest;
    },
    scripts: () => performance.getEntriesByType('resource').flatMap(({ name }) => /([^/]+)-[\w-]{8}\.js$/.exec(name)?.[1] ?? []),
    calls: () => [...calls].map(call => JSON.parse(call) as Call),
  };
}
type Probe = Awaited<ReturnType<typeof installProbe>>;

/** Takes the window over from the tests' browser driver, which would be sent a copy of every answer and so add time and memory. */
async function takeOverWindow({ page, userData }: RunningApplication) {
  const browser = page.context().browser()!;
  const { processInfo } = await (await browser.newBrowserCDPSession()).send('SystemInfo.getProcessInfo');
  const [renderer] = processInfo.filter(({ type }) => type === 'renderer').sort((a, b) => b.cpuTime - a.cpuTime);
  const { targetInfo } = await (await page.context().newCDPSession(page)).send('Target.getTargetInfo');
  await browser.close();
  const [port] = readFileSync(join(userData, 'browser', 'DevToolsActivePort'), 'utf8').split('\n');
  const socket = new Socket(`ws://127.0.0.1:${port}/devtools/page/${targetInfo.targetId}`);
  await once(socket, 'open');

  const messages = new EventEmitter();
  socket.on('message', text => {
    const { method = 'answer', result } = JSON.parse(String(text));
    messages.emit(method, result);
  });
  async function command(method: string, params = {}) {
    socket.send(JSON.stringify({ id: 1, method, params }));
    return (await once(messages, 'answer'))[0];
  }
  async function evaluate(expression: string) {
    const { result, exceptionDetails } = await command('Runtime.evaluate', { expression, awaitPromise: true, returnByValue: true });
    if (exceptionDetails) throw new Error(result.description ?? JSON.stringify(exceptionDetails));
    return result.value;
  }
  // A fresh page, so that the probe also sees the calls of the first screen.
  await command('Page.enable');
  await command('Page.addScriptToEvaluateOnNewDocument', { source: `if (window === top) window.probe = (${installProbe})()` });
  await Promise.all([once(messages, 'Page.loadEventFired'), command('Page.reload')]);
  return {
    pid: renderer.id,
    collectGarbage: () => command('HeapProfiler.collectGarbage'),
    probe: <Name extends keyof Probe>(name: Name, id = ''): Promise<Awaited<ReturnType<Probe[Name]>>> =>
      evaluate(`probe.then(probe => probe.${name}('${id}'))`),
  };
}

const megabytes = (pid: number) => Number(/VmRSS:\s+(\d+)/.exec(readFileSync(`/proc/${pid}/status`, 'utf8'))?.[1]) / 1024;

const folderOf = (id: ModuleId) => moduleRegistry[id].entry?.[0] ?? id;

/** Opens every module twice, the second time with its tabs. Returns the calls that the window made. */
async function measureModules(application: RunningApplication): Promise<Call[]> {
  const { pid, probe, collectGarbage } = await takeOverWindow(application);
  const expected = new Set(prefetchModules.map(folderOf));
  const loadedEarly = new Set<string>();
  const first = new Map<ModuleId, Shown>();
  for (const id of moduleIds) {
    // A shared file can have the same name as a module's own, so the files are counted.
    const countFiles = async () => (await probe('scripts')).filter(name => name === folderOf(id)).length;
    const before = await countFiles();
    first.set(id, await probe('show', id));
    if (!expected.has(folderOf(id)) && (await countFiles()) === before) loadedEarly.add(id);
    expected.add(folderOf(id));
  }

  const screens: (Shown & { name: string })[] = [];
  console.log('module                   first   again  elements  slowest tab or view');
  for (const id of moduleIds) {
    const [opened, again, tab] = [first.get(id)!, await probe('show', id), await probe('showTabs', id)];
    screens.push({ name: id, ...opened }, { name: id, ...again }, ...(tab ? [{ name: `${id}, ${tab.tab}`, ...tab }] : []));
    const figures = [opened.time, again.time, opened.elements].map(figure => figure.toFixed(0).padStart(8)).join('');
    console.log(`${id.padEnd(22)}${figures}    ${tab ? `${tab.time.toFixed(0)} ms, ${tab.elements} elements: ${tab.tab}` : ''}`);
  }

  const [slowest] = screens.sort((a, b) => b.time - a.time);
  const failed = new Set(screens.filter(screen => screen.failed).map(({ name }) => name));
  report(`Slowest screen (${slowest.name})`, slowest.time, SHOW_MS);
  report(`Screens that failed [${[...failed]}]`, failed.size, 0, 'screens');
  report(`Code loaded before it was opened or prefetched [${[...loadedEarly]}]`, loadedEarly.size, 0, 'modules');
  // The tour leaves the browser no idle moment in which it would collect the garbage by itself.
  const withGarbage = megabytes(pid);
  await collectGarbage();
  await setTimeout(1000);
  report(`Memory of the window (${withGarbage.toFixed(0)} MB before garbage collection)`, megabytes(pid), WINDOW_MB, 'MB');
  report('Memory of the service', megabytes(application.process.pid!), SERVICE_MB, 'MB');
  return probe('calls');
}

/** The longest stretch for which `work` lets nothing else run. */
async function longestBlock(work: () => unknown): Promise<number> {
  let isDone = false;
  let last = performance.now();
  let longest = 0;
  void Promise.resolve(work()).finally(() => {
    isDone = true;
  });
  do {
    await setImmediate();
    longest = Math.max(longest, performance.now() - last);
    last = performance.now();
  } while (!isDone);
  return longest;
}

/** Repeats the window's calls one at a time on a fresh service: in the window, a call's time includes those queued before it. */
async function measureCalls(userData: string, calls: Call[]): Promise<void> {
  process.env.TESSALINE_OUTSIDE_URL = NO_SERVER;
  const service = await startService({ userData });
  const longest = new Map<string, number>();
  for (const [method, args] of calls.filter(([name]) => name !== 'getWeather')) {
    const time = await longestBlock(() => dispatch(service.window.connection, method, args));
    longest.set(method, Math.max(time, longest.get(method) ?? 0));
  }
  service.close();
  console.log(`The longest of ${calls.length} calls:`);
  for (const [method, time] of [...longest].sort((a, b) => b[1] - a[1]).slice(0, CALLS_LISTED)) report(`  ${method}`, time, CALL_MS);
}

const copy = mkdtempSync(join(tmpdir(), 'hbk-bench-'));
try {
  const application = await startSampleApplication({
    async fill({ api }) {
      const company = fillLargeCompany();
      console.log(`${company.rows + (await fillEveryModule(api, company))} rows`);
    },
    prepare: userData => cpSync(userData, copy, { recursive: true }),
  });
  const calls = await measureModules(application).finally(application.close);
  await measureCalls(copy, calls);
} finally {
  await removeUserData(copy);
}
