import type { Id } from '../../../contract/operation.ts';

/** Without a project, any of them may have changed. */
type Saved = { projectId?: Id };

/** What screens tell each other. Lists on the screen need none of these: they are read again by themselves. */
export interface Events {
  'hbk:project-updated': Saved;
  'hbk:co-saved': Saved;
  'hbk:cost-entry-saved': Saved;
  'hbk:claim-saved': Saved;
  'hbk:invoice-saved': Saved;
  'hbk:budget-pushed': Saved;
  'hbk:estimate-saved': Saved;
  'hbk:my-day-task-saved': undefined;
  'settings:changed': Record<string, unknown>;
}

type Take = (detail: never) => void;
const listeners = new Map<string, Set<Take>>();

/** Calls `take` with each event of this name, until the answered function is called. */
export function onEvent<Name extends keyof Events>(name: Name, listener: (detail: Events[Name]) => void): () => void {
  const set = listeners.get(name) ?? new Set();
  listeners.set(name, set.add(listener as Take));
  return () => void set.delete(listener as Take);
}

/** Every listener has been called when this returns. One that fails does not keep the others from running. */
export function sendEvent<Name extends keyof Events>(
  name: Name,
  ...[detail]: undefined extends Events[Name] ? [] : [detail: Events[Name]]
): void {
  for (const listener of [...(listeners.get(name) ?? [])]) {
    try {
      listener(detail as never);
    } catch (error) {
      console.error(`[events] a listener of ${name} failed:`, error);
    }
  }
}
