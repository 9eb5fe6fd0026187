import type { Desktop } from '../../platform/desktop.ts';

let present: Desktop | undefined;

export function setDesktop(desktop: Desktop): void {
  present = desktop;
}

/** The computer's desktop: choosers, message boxes, PDF, protected storage, folders. */
export function desktop(): Desktop {
  if (!present) throw new Error('The desktop is not ready');
  return present;
}
