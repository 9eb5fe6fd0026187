import { channelOf } from '../contract/index.ts';
import { tile } from '../contract/tile.ts';
import type { Served } from '../platform/page-server.ts';
import type { HandlerTable } from '../service/core/dispatcher.ts';
import { errorText, fileReason } from '../service/core/errors.ts';
import { beforeQuit } from './quit.ts';

const TILE_ROUTE = '/tile/';
const START_ADVICE =
  "This usually means the new takeoff engine's source files were not packaged with the installer. Reinstall the latest build.";

let loading: ReturnType<typeof load> | undefined;

async function load() {
  try {
    const engine = await import('../engine/index.ts');
    engine.tileLog().info('main', 'registerTileEngine');
    beforeQuit(engine.shutdown);
    return engine;
  } catch (error) {
    throw new Error(`Tile engine failed to start: ${errorText(error)}\n\n${START_ADVICE}`, { cause: error });
  }
}

function tileEngine() {
  loading ??= load();
  return loading;
}

/** The engine loads apart from the rest: when it cannot, its operations say so and everything else works. */
export function registerTileEngine(): void {
  tileEngine().catch(error => console.error('[tile-engine] init failed', error));
}

/** With its code, the service would explain a failure of the takeoff's database as one of the company's, and name that folder. */
const withoutCode = (error: unknown): unknown =>
  (error as { code?: string } | null)?.code?.startsWith('SQLITE_') ? new Error(fileReason(error), { cause: error }) : error;

const forward =
  (name: keyof typeof tile) =>
  async (...args: unknown[]) => {
    const { tileHandlers, tileLog } = await tileEngine();
    try {
      return await (tileHandlers[name] as (...args: unknown[]) => unknown)(...args);
    } catch (error) {
      tileLog().error('ipc', `${channelOf(`tile.${name}`)} failed`, error);
      throw withoutCode(error);
    }
  };

export const tileOperations: HandlerTable = {
  tile: Object.fromEntries((Object.keys(tile) as (keyof typeof tile)[]).map(name => [name, forward(name)])),
};

export function tileFile({ pathname }: URL): Promise<Served> | undefined {
  return pathname.startsWith(TILE_ROUTE) ? tileEngine().then(engine => engine.serveTile(pathname.slice(TILE_ROUTE.length))) : undefined;
}
