// Development mode: rebuilds the screens on every saved change and reloads the open window on the same module. A change of the service
// shows at the next start.
import { spawn } from 'node:child_process';
import { rmSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { installFromSystem, prepareMachine, root, run } from './prepare.mjs';

prepareMachine();
const { build } = await import('vite');
const pages = join(root, 'dist', 'ui');

/** Runs in the window: reloads it when there is something new, and goes back to the module that was open. */
const LIVE_RELOAD_SCRIPT = `
const newest = () => fetch('/changed.txt', { cache: 'no-store' }).then(answer => answer.text());
const shown = () => document.querySelector('.module-slot:not([hidden])')?.dataset.module;
const before = sessionStorage.getItem('dev:module');
if (before) {
  const line = new WebSocket('ws://' + location.host + '/socket' + location.search);
  line.onopen = () => setTimeout(() => line.send(JSON.stringify([1, 'navigateTo', [before]])), 100);
  line.onmessage = () => line.close();
}
const first = await newest();
setInterval(async () => {
  if ((await newest()) === first) return;
  sessionStorage.setItem('dev:module', shown() ?? '');
  location.reload();
}, 300);
`;

const follower = {
  name: 'follow-changes',
  transformIndexHtml: () => [{ tag: 'script', attrs: { type: 'module', src: '/follow.js' }, injectTo: 'body' }],
};

run(process.execPath, ['scripts/build.mjs']);
const { findBrowser } = await import('../dist/service/main.js');
if (!findBrowser()) installFromSystem('chromium');
const watcher = await build({
  configFile: join(root, 'vite.config.ts'),
  logLevel: 'error',
  plugins: [follower],
  build: { emptyOutDir: false, minify: false, sourcemap: 'inline', watch: {} },
});
let started = false;
watcher.on('event', event => {
  if (event.code === 'ERROR') console.error(event.error.message);
  if (event.code !== 'BUNDLE_END') return;
  writeFileSync(join(pages, 'follow.js'), LIVE_RELOAD_SCRIPT);
  writeFileSync(join(pages, 'changed.txt'), String(Date.now()));
  console.log(`Screens built in ${event.duration} ms`);
  if (!started) startProgram();
  started = true;
});

function startProgram() {
  const child = spawn(
    process.execPath,
    ['-e', "import('./dist/service/main.js').then(({ start }) => start(process.argv.slice(1)))", '--', ...process.argv.slice(2)],
    {
      cwd: root,
      stdio: 'inherit',
    },
  );
  child.on('exit', code => {
    // Forces the next normal start to rebuild without the development additions.
    rmSync(join(root, 'dist', 'built.json'), { force: true });
    process.exit(code ?? 0);
  });
  for (const signal of ['SIGINT', 'SIGTERM']) process.on(signal, () => child.kill(signal));
}
