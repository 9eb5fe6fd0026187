import type { Served } from '../platform/page-server.ts';

/** What the interface must know of this installation before it can ask: a small script that its page loads first. */
export const environmentScript =
  (headless: boolean) =>
  ({ pathname }: URL): Served | undefined => {
    if (pathname !== '/environment.js') return undefined;
    const address = process.env.TESSALINE_CLOUD_URL ?? '';
    const globals = {
      __TESSALINE_CLOUD_URL__: address,
      __TESSALINE_CLOUD_MODE__: address ? 'cloud' : 'offline',
      // On every desktop the browser's windows come with a title bar and buttons of the system.
      __TESSALINE_FRAMED__: !headless,
    };
    return { type: 'text/javascript; charset=utf-8', bytes: `Object.assign(globalThis, ${JSON.stringify(globals)});` };
  };
