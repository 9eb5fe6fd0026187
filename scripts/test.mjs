// Everything that must hold before a change is done: types, lint, imports between folders, tests.
import { installFromSystem, prepareMachine, run } from './prepare.mjs';

prepareMachine();
const checks = [
  ['types', 'node_modules/typescript/bin/tsc', '-p', '.'],
  ['lint and format', 'node_modules/@biomejs/biome/bin/biome', 'check', '--error-on-warnings'],
  ['imports', 'scripts/check-imports.mjs'],
  ['build', 'scripts/build.mjs'],
];
const failed = checks.filter(([, ...command]) => !run(process.execPath, command)).map(([name]) => name);
if (!failed.includes('build')) {
  const { findBrowser } = await import('../dist/service/main.js');
  if (!findBrowser()) installFromSystem('chromium');
}
if (failed.length > 0) console.error(`Failed: ${failed.join(', ')}`);
const passed = run(process.execPath, ['node_modules/vitest/vitest.mjs', 'run', ...process.argv.slice(2)]);
process.exitCode = passed && failed.length === 0 ? 0 : 1;
