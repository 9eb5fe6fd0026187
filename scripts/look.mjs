// Opens every module with sample records in a real browser and writes a picture of each screen and tab to out/look/.
// Only some of them: npm run look -- vendors visitors. Another size than a laptop's window: SIZE=1024x640 npm run look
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
const { moduleIds } = await loader.ssrLoadModule('/shell/navigation/registry.ts');
const load = path => loader.ssrLoadModule(join(root, path));
const { startSampleApplication, showModule } = await load('tests/support/sample-application.ts');
const { fillContractor } = await load('tests/support/sample/index.ts');
const { fillSampleCompany } = await load('tests/support/sample-company.ts');
const { database } = await load('src/service/core/database.ts');

/** The sample company's largest active project. */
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
  const errors = [];
  page.on('pageerror', error => errors.push(error.message));
  page.on('console', message => message.type() === 'error' && errors.push(message.text()));
  const [width, height] = (process.env.SIZE ?? '1257x707').split('x').map(Number);
  await page.setViewportSize({ width, height });
  const takePicture = async name => {
    await page.waitForTimeout(600);
    await page.screenshot({ path: join(pictures, `${name}.png`) });
  };
  for (const id of wanted.length > 0 ? wanted : moduleIds) {
    await showModule(page, id);
    await takePicture(id);
    const tabs = page.locator(`.module-slot[data-module="${id}"] [role=tablist]`).first().getByRole('tab');
    for (const [index, label] of (await tabs.allInnerTexts()).entries()) {
      if (index === 0) continue;
      await tabs.nth(index).dispatchEvent('click');
      await takePicture(
        `${id}-${index + 1}-${label
          .toLowerCase()
          .match(/[a-z]+/g)
          ?.join('-')}`,
      );
    }
    console.log([id, ...errors.splice(0).map(text => text.slice(0, 300))].join('\n  '));
  }
} finally {
  await application.close();
  await loader.close();
}
