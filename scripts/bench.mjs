// Runs the benchmarks and prints each result beside its target: npm run bench, or npm run bench -- program.
import { readdirSync } from 'node:fs';
import { loadavg } from 'node:os';
import { join } from 'node:path';
import { openLoader } from './loader.mjs';
import { root, run } from './prepare.mjs';

const [name] = process.argv.splice(2, 1);
if (name) {
  const loader = await openLoader();
  await loader.ssrLoadModule(join(root, 'scripts', 'bench', `${name}.ts`));
  await loader.close();
  console.log(`Load of the computer: ${loadavg()[0].toFixed(1)}`);
} else {
  // One process each, so that no benchmark is slowed by the leftovers of another. `execArgv` passes on the flag in package.json that
  // keeps V8 from collecting the whole heap in the middle of a measured call.
  for (const file of readdirSync(join(root, 'scripts', 'bench'))) {
    console.log(`\n${file}`);
    if (!run(process.execPath, [...process.execArgv, 'scripts/bench.mjs', file.replace(/\.ts$/, '')])) process.exitCode = 1;
  }
}
