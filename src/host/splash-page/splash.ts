import { openSocket } from '../../platform/socket.ts';
import type { BootPhase } from '../boot.ts';

/** After this long without progress the page shows a warning. */
const STALL_MS = 30_000;

let lastPhaseAt = performance.now();
let lastPhaseLabel = 'Starting up';

function showPhase({ label }: BootPhase): void {
  lastPhaseAt = performance.now();
  lastPhaseLabel = label;
  document.body.classList.remove('is-stalled');
}

function watch(): void {
  const silence = performance.now() - lastPhaseAt;
  if (silence > STALL_MS && !document.body.classList.contains('is-stalled')) {
    document.getElementById('detail')!.textContent =
      `Stuck at "${lastPhaseLabel}" for ${Math.round(silence / 1000)}s. Your data is safe in %APPDATA%/harbrook-suite. ` +
      'Open the log folder to inspect main.log or share it with support.';
    document.body.classList.add('is-stalled');
  }
  requestAnimationFrame(watch);
}
watch();

const socket = openSocket();
socket.on('boot:phase', showPhase);
socket.call<BootPhase[]>('splash.phases').then(
  phases => phases.forEach(showPhase),
  () => {},
);
document.getElementById('log')!.addEventListener('click', () => void socket.call('splash.openLogFolder').catch(() => {}));
