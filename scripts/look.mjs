// Opens every module with sample records in a real browser and writes a picture of each screen and tab to out/look/.
// Only some of them: npm run look -- vendors visitors. Other sizes than a laptop's window: SIZE=1024x640,1920x1080 npm run look
import { mkdirSync, rmSync } from 'node:fs';
import { join } from 'node:path';
import { openLoader } from './loader.mjs';
import { root } from './prepare.mjs';

const pictures = join(root, 'out', 'look');
const loader = await openLoader(join(root, 'vite.config.ts'));
const { moduleIds } = await loader.ssrLoadModule('/shell/navigation/registry.ts');
const load = path => loader.ssrLoadModule(join(root, path));
const { startSampleApplication } = await load('tests/support/sample-application.ts');
const { fillContractor } = await load('tests/support/sample/index.ts');
const { database } = await load('src/service/core/database.ts');
const { visitScreens, layoutFaults, wideTables } = await load('tests/support/screens.ts');

/** The sample company's largest active project. */
const PROJECT = 12;

const wanted = process.argv.slice(2);
if (wanted.length === 0) rmSync(pictures, { recursive: true, force: true });
mkdirSync(pictures, { recursive: true });

const sizes = (process.env.SIZE ?? '1257x707').split(',');

const application = await startSampleApplication({
  project: PROJECT,
  async fill({ api }) {
    await fillContractor(api);
    database().exec("update users set username = 'dana', display_name = 'Dana Okafor'");
  },
});
try {
  const { page } = application;
  const errors = [];
  page.on('pageerror', error => errors.push(error.message));
  page.on('console', message => message.type() === 'error' && errors.push(message.text()));
  for (const id of wanted.length > 0 ? wanted : moduleIds) {
    let count = 0;
    await visitScreens(page, id, async tabs => {
      const words =
        tabs
          .join(' ')
          .toLowerCase()
          .match(/[a-z]+/g) ?? [];
      const name = ++count === 1 ? id : [id, count, ...words].join('-');
      for (const size of sizes) {
        const [width, height] = size.split('x').map(Number);
        await page.setViewportSize({ width, height });
        // Charts and previews are drawn a moment after their place has its size.
        await page.waitForTimeout(200);
        await page.screenshot({ path: join(pictures, sizes.length > 1 ? size : '', `${name}.png`), animations: 'disabled' });
        const faults = [...(await layoutFaults(page)), ...(await wideTables(page))];
        errors.push(...faults.map(fault => `${name} at ${size}: ${fault}`));
      }
    });
    console.log([id, ...errors.splice(0).map(text => text.slice(0, 400))].join('\n  '));
  }
} finally {
  await application.close();
  await loader.close();
}
