import type { OwnDesktop } from '../platform/start.ts';
import type { OwnWindow } from '../platform/windows.ts';

export interface BootPhase {
  label: string;
  elapsedMs: number;
}

const SIZE = { width: 420, height: 320 };
const phases: BootPhase[] = [];
let startedAt = Date.now();
let splash: OwnWindow | undefined;

export function startBootClock(): void {
  startedAt = Date.now();
  console.info(`[boot] process up ${Math.round(performance.now())}ms before app ready`);
}

/** Reports startup progress to the log and to the splash screen, which shows a warning if progress stalls. */
export function bootPhase(label: string): void {
  const phase = { label, elapsedMs: Date.now() - startedAt };
  phases.push(phase);
  console.info(`[boot] ${label} t+${phase.elapsedMs}ms`);
  splash?.notify('boot:phase', phase);
}

/** The phases reported before the splash screen had loaded. */
export const bootPhases = () => phases;

export async function openSplash(desktop: OwnDesktop): Promise<void> {
  splash = await desktop.openWindow({ path: '/splash/', bounds: SIZE, events: { closed: forget } });
}

const forget = () => {
  splash = undefined;
};

export async function closeSplash(): Promise<void> {
  const closing = splash;
  splash = undefined;
  await closing?.close();
}
