import { useSyncExternalStore } from 'react';
import type { TileEngine } from './view/engine.ts';

/** One value of the engine's state. The component is drawn again only when that value changes. */
export const useEngine = <Value>(engine: TileEngine, select: (engine: TileEngine) => Value): Value =>
  useSyncExternalStore(engine.subscribe, () => select(engine));
