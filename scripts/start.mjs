// Installs and builds what is missing, and runs the program.
import { isBuilt } from './build.mjs';
import { installFromSystem, prepareMachine, run } from './prepare.mjs';

prepareMachine();
if (!isBuilt() && !run(process.execPath, ['scripts/build.mjs'])) process.exit(1);
process.env.NODE_ENV ??= 'production';
const { findBrowser, start } = await import('../dist/service/main.js');
if (!findBrowser()) installFromSystem('chromium');
await start(process.argv.slice(2));
