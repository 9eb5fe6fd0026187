import { expect, it } from 'vitest';
import type { Browser, BrowserEvent } from './browser.ts';
import type { PageServer } from './page-server.ts';
import { createWindowManager } from './windows.ts';

it('opens a dialog beside a page that is being replaced', async () => {
  let tell = (_event: BrowserEvent) => {};
  let worlds = 0;
  const appear = (url: string) =>
    tell({ method: 'Target.attachedToTarget', params: { sessionId: url, targetInfo: { targetId: url, url } } });
  const answers: Record<string, (parameters: { contextId?: number; expression?: string }) => unknown> = {
    'Browser.getWindowForTarget': () => ({ windowId: 1, bounds: { windowState: 'normal' } }),
    'Emulation.getScreenInfos': () => ({ screenInfos: [] }),
    'Page.createIsolatedWorld': () => ({ executionContextId: ++worlds }),
    'Runtime.evaluate'({ contextId, expression }) {
      if (contextId === 1) throw new Error('Cannot find context with specified id');
      if (contextId) appear(/"(.*?)"/.exec(expression!)![1]!);
    },
  };
  const browser = {
    send: async (command: string, parameters: object) => answers[command]?.(parameters) ?? {},
    on(listener: typeof tell) {
      tell = listener;
    },
    ended: new Promise(() => {}),
  } as unknown as Browser;
  const { openWindow, all } = createWindowManager({
    server: { origin: 'http://localhost', cookie: {} } as PageServer,
    start(address) {
      setImmediate(appear, address);
      return browser;
    },
    locked: false,
    permissions: [],
    onClosed() {},
  });
  await openWindow({ path: '/' });
  await openWindow({ path: '/dialog' });
  expect(all()).toHaveLength(2);
});
