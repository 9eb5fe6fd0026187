import type { FileDialog } from '../../../contract/files.ts';
import { api } from '../../api.ts';
import { outcomeOf } from '../data/outcome.ts';
import { act, type Messages } from '../dialogs/act.tsx';

/** Lets the user choose one file or folder; undefined when none was chosen. `failed` tells that the dialog did not open. */
export async function choosePath(dialog: FileDialog, failed?: Messages<unknown>['failed']): Promise<string | undefined> {
  const chosen = await act(() => api.openFileDialog(dialog), { failed });
  return (chosen.ok && [chosen.value].flat()[0]) || undefined;
}

/** Writes a text into the file that the user names. */
export async function saveTextAs(dialog: FileDialog, text: string, messages: Messages<unknown>): Promise<void> {
  const chosen = outcomeOf(await api.fileSaveDialog(dialog));
  const path = chosen.ok && chosen.value;
  if (path) await act(() => api.writeTextFile(path, text), messages);
}
