import { useKeys } from '../../../kit/index.ts';
import { unlessTyping } from '../unless-typing.ts';
import { TOOLS, toolIds } from './tool-list.ts';
import type { TileEngine } from './view/engine.ts';

/** The takeoff's keyboard shortcuts, active only while it is visible and no dialog is open. */
export function useTakeoffKeys(engine: TileEngine, mayWrite: boolean): void {
  const commands: Record<string, () => unknown> = {
    'Ctrl+Z': engine.undo,
    'Ctrl+Y': engine.redo,
    'Ctrl+Shift+Z': engine.redo,
    'Ctrl+C': () => engine.copySelected(),
    'Ctrl+V': engine.pasteClipboard,
    'Ctrl+D': engine.duplicateSelected,
    Delete: engine.deleteSelected,
    Backspace: engine.deleteSelected,
    Enter: () => engine.finishCurrent(),
    Escape() {
      engine.cancelCurrent();
      engine.setSelected(null);
    },
  };
  const letters = [
    { key: 'K', run: () => engine.toggleLock() },
    ...toolIds.map(id => ({ key: TOOLS[id].key, run: () => engine.setActiveTool(id) })),
  ];
  for (const { key, run } of letters) if (key) Object.assign(commands, { [key]: run, [`Shift+${key}`]: run });

  useKeys(mayWrite ? unlessTyping(commands) : {});
}
