import { extname } from 'node:path';
import type { Page } from 'playwright-core';
import { build, type Rolldown } from 'vite';
import { securityHeaders } from '../../src/host/content-policy.ts';

const TYPES: Record<string, string> = { '.js': 'text/javascript', '.mjs': 'text/javascript' };

/** Renders a test's own entry point in the application window, with the real styles, content policy and socket. */
export async function showOwnPage(page: Page, entry: string): Promise<void> {
  const built = (await build({
    configFile: false,
    root: import.meta.dirname,
    base: '/own/',
    logLevel: 'error',
    build: { write: false, minify: false, rolldownOptions: { input: entry } },
  })) as Rolldown.RolldownOutput;
  const files = new Map(built.output.map(file => [`/own/${file.fileName}`, file.type === 'chunk' ? file.code : Buffer.from(file.source)]));
  const main = built.output.find(file => file.type === 'chunk' && file.isEntry)!.fileName;

  // Replace only the script: a page from another origin could not reach the service.
  await page.route('**/assets/index-*.js', route =>
    route.fulfill({ body: `import '/own/${main}';`, contentType: 'text/javascript', headers: securityHeaders() }),
  );
  await page.route('**/own/**', route => {
    const { pathname } = new URL(route.request().url());
    const contentType = TYPES[extname(pathname)] ?? 'application/octet-stream';
    return route.fulfill({ body: files.get(pathname)!, contentType, headers: securityHeaders() });
  });
  await page.reload();
}
