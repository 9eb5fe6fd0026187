// Opens every module with sample records in a real browser and writes a picture of each to out/look/.
// Only some of them: npm run look -- vendors visitors
import { mkdirSync, rmSync } from 'node:fs';
import { join } from 'node:path';
import { fileURLToPath } from 'node:url';
import { createServer } from 'vite';

const root = fileURLToPath(new URL('..', import.meta.url));
const pictures = join(root, 'out', 'look');
process.chdir(root);

const loader = await createServer({
  configFile: join(root, 'vite.config.ts'),
  server: { middlewareMode: true, ws: false },
  appType: 'custom',
  logLevel: 'error',
});
const { moduleIds, isBuilt } = await loader.ssrLoadModule('/shell/registry.ts');
const load = path => loader.ssrLoadModule(join(root, path));
const { startSampleApplication, showModule } = await load('tests/support/sample-application.ts');
const { fillContractor } = await load('tests/support/contractor.ts');
const { fillSampleCompany } = await load('tests/support/sample-company.ts');
const { database } = await load('src/service/database.ts');

/** The contractor's largest running one. */
const PROJECT = 12;

const wanted = process.argv.slice(2);
if (wanted.length === 0) rmSync(pictures, { recursive: true, force: true });
mkdirSync(pictures, { recursive: true });

const application = await startSampleApplication({
  project: PROJECT,
  async fill({ api }) {
    await fillContractor(api);
    fillSampleCompany(database(), { project: PROJECT });
  },
});
try {
  const { page } = application;
  const told = [];
  page.on('pageerror', error => told.push(error.message));
  page.on('console', message => message.type() === 'error' && told.push(message.text()));
  await page.setViewportSize({ width: 1366, height: 900 });
  for (const id of wanted.length > 0 ? wanted : moduleIds.filter(isBuilt)) {
    await showModule(page, id);
    await page.waitForTimeout(600);
    await page.screenshot({ path: join(pictures, `${id}.png`) });
    console.log([id, ...told.splice(0).map(text => text.slice(0, 300))].join('\n  '));
  }
} finally {
  await application.close();
  await loader.close();
}
