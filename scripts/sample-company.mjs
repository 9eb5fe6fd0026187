// Creates a sample company in a folder, to try the program on: node scripts/sample-company.mjs /tmp/sample &&
// HBKS_USERDATA_OVERRIDE=/tmp/sample npm start
import { mkdirSync } from 'node:fs';
import { join, resolve } from 'node:path';
import { fileURLToPath } from 'node:url';
import { createServer } from 'vite';

const folder = process.argv[2] && resolve(process.argv[2]);
if (!folder) {
  console.error('Name the folder that takes the company');
  process.exit(1);
}
process.chdir(fileURLToPath(new URL('..', import.meta.url)));
mkdirSync(folder, { recursive: true });
const loader = await createServer({
  configFile: false,
  server: { middlewareMode: true, ws: false },
  appType: 'custom',
  logLevel: 'error',
});
try {
  const load = path => loader.ssrLoadModule(join(process.cwd(), path));
  const { startService } = await load('tests/support/service.ts');
  const { fillContractor } = await load('tests/support/sample/index.ts');
  const { seedData } = await load('src/service/seeds/first-run.ts');
  const service = await startService({ userData: folder, signedIn: false });
  seedData();
  await fillContractor(service.api);
  service.close();
} finally {
  await loader.close();
}
