// Makes a sample company in the folder sample/, unless it is there, and opens it.
import { existsSync, mkdirSync, rmSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { openLoader } from './loader.mjs';
import { prepareMachine, root, run } from './prepare.mjs';

const folder = join(root, 'sample');
/** Written last: without it, the company is incomplete and is made anew. */
const finished = join(folder, 'finished');

async function makeCompany() {
  console.log('Making the sample company …');
  rmSync(folder, { recursive: true, force: true });
  mkdirSync(folder);
  const loader = await openLoader();
  try {
    const load = path => loader.ssrLoadModule(join(root, path));
    const { startService } = await load('tests/support/service.ts');
    const { fillContractor } = await load('tests/support/sample/index.ts');
    const { seedData } = await load('src/service/seeds/first-run.ts');
    const service = await startService({ userData: folder, signedIn: false });
    seedData();
    await fillContractor(service.api);
    // Otherwise documents added in the sample company would go to the user's own project folder.
    const documents = join(folder, 'documents');
    mkdirSync(documents);
    await service.api.setRootFolder(documents);
    service.close();
    writeFileSync(finished, '');
  } finally {
    await loader.close();
  }
}

prepareMachine();
if (!existsSync(finished)) await makeCompany();
console.log('Opening the sample company …');
// Nobody needs the weather of an invented company. Outside production, the program asks this address for it, where nothing listens.
const env = { TESSALINE_OUTSIDE_URL: 'http://127.0.0.1:9', ...process.env, NODE_ENV: 'development', HBKS_USERDATA_OVERRIDE: folder };
process.exitCode = run(process.execPath, ['scripts/start.mjs', ...process.argv.slice(2)], { env }) ? 0 : 1;
