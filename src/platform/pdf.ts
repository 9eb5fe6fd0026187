import { type Browser, startBrowser, unlockProfile } from './browser.ts';
import type { PdfOptions } from './desktop.ts';

/** Width and height in inches, portrait. */
const PAPER_SIZES: Record<string, [number, number]> = {
  letter: [8.5, 11],
  legal: [8.5, 14],
  a4: [210 / 25.4, 297 / 25.4],
  tabloid: [11, 17],
};
const MARGIN = 0.4;
/** The headless browser quits after being idle this long. */
const IDLE_TIMEOUT_MS = 5 * 60_000;

/** Resolves when all pictures and fonts have loaded. */
const LOADED = `new Promise(done => document.readyState === 'complete' ? done() : addEventListener('load', () => done()))
  .then(() => Promise.allSettled([...document.fonts].map(face => face.load())))`;
const TIMEOUT_MS = 60_000;
/** Skips layout and painting for the screen, which nobody sees. */
const ON_PAPER_ONLY = '<style>@media screen { html { display: none } }</style>';
const needsScreen = (html: string) => /<script/i.test(html);

async function inTime(work: Promise<unknown>): Promise<void> {
  let timer: NodeJS.Timeout | undefined;
  const late = new Promise((_resolve, reject) => {
    timer = setTimeout(() => reject(new Error('The document did not load')), TIMEOUT_MS);
  });
  await Promise.race([work, late]).finally(() => clearTimeout(timer));
}

export function printParameters({ landscape, pageSize, margins, preferPageSize, tagged }: PdfOptions): object {
  const [paperWidth, paperHeight] = PAPER_SIZES[pageSize?.toLowerCase() ?? ''] ?? PAPER_SIZES.letter!;
  const { top = MARGIN, bottom = MARGIN, left = MARGIN, right = MARGIN } = margins ?? {};
  return {
    landscape: landscape === true,
    printBackground: true,
    paperWidth,
    paperHeight,
    marginTop: top,
    marginBottom: bottom,
    marginLeft: left,
    marginRight: right,
    preferCSSPageSize: preferPageSize === true,
    generateTaggedPDF: tagged,
  };
}

/** A blank tab whose requests are held back. Each document gets a new one. */
async function openTab(browser: Browser) {
  const { targetId } = await browser.send<{ targetId: string }>('Target.createTarget', { url: 'about:blank' });
  const { sessionId } = await browser.send<{ sessionId: string }>('Target.attachToTarget', { targetId, flatten: true });
  const send = <T>(command: string, parameters?: object) => browser.send<T>(command, parameters, sessionId);
  await send('Fetch.enable');
  // Answers once the tab's process is running.
  await send('Runtime.evaluate', { expression: '0' });
  return { targetId, send };
}

type Tab = Awaited<ReturnType<typeof openTab>>;

/** Renders PDFs in a headless browser that is started on first use and then reused. */
export function createPdfPrinter(executable: string, profile: string) {
  unlockProfile(profile);
  let browser: Browser | undefined;
  let idle: NodeJS.Timeout | undefined;
  let working = 0;
  /** Opened after a document, so that the next one does not wait for a tab. */
  let spare: { of: Browser; tab: Promise<Tab | undefined> } | undefined;

  const start = () => {
    // Documents get no network access.
    const started = startBrowser(executable, [
      '--headless=new',
      `--user-data-dir=${profile}`,
      '--host-resolver-rules=MAP * ~NOTFOUND',
      'about:blank',
    ]);
    // A document that navigates away would be printed as the browser's error page. An aborted request leaves it in place.
    started.on(({ method, params, sessionId }) => {
      if (method !== 'Fetch.requestPaused') return;
      started.send('Fetch.failRequest', { requestId: params.requestId, errorReason: 'Aborted' }, sessionId).catch(() => {});
    });
    void started.ended.then(() => {
      if (browser === started) browser = undefined;
    });
    return started;
  };

  async function close(): Promise<void> {
    clearTimeout(idle);
    const ending = browser;
    browser = undefined;
    await ending?.close(2000);
  }

  return {
    close,
    async pdf(html: string, options: PdfOptions = {}): Promise<Uint8Array> {
      clearTimeout(idle);
      working += 1;
      browser ??= start();
      const printer = browser;
      const opened = spare?.of === printer ? spare.tab : undefined;
      spare = undefined;
      let tab: Tab | undefined;
      try {
        tab = (await opened) ?? (await openTab(printer));
        const { targetId, send } = tab;
        await send('Page.setDocumentContent', { frameId: targetId, html: needsScreen(html) ? html : html + ON_PAPER_ONLY });
        await inTime(send('Runtime.evaluate', { expression: LOADED, awaitPromise: true }));
        await new Promise(resolve => setTimeout(resolve, options.settle ?? 0));
        const { data } = await send<{ data: string }>('Page.printToPDF', printParameters(options));
        return Buffer.from(data, 'base64');
      } finally {
        if (tab) printer.send('Target.closeTarget', { targetId: tab.targetId }).catch(() => {});
        spare ??= { of: printer, tab: openTab(printer).catch(() => undefined) };
        working -= 1;
        if (working === 0) idle = setTimeout(() => void close(), IDLE_TIMEOUT_MS).unref();
      }
    },
  };
}
