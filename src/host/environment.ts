import type { Served } from '../platform/page-server.ts';

/** A small script that the page loads first, with the configuration that the UI needs before it can call the service. */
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
