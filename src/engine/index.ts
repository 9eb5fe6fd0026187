import { abortImport } from './import.ts';
import { closeActive } from './projects.ts';

export { tileHandlers } from './handlers.ts';
export { tileLog } from './log.ts';
export { serveTile } from './tile-route.ts';

export async function shutdown(): Promise<void> {
  await abortImport();
  closeActive();
}
