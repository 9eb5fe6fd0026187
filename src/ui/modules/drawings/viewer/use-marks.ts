import { useMemo, useState } from 'react';
import type { MarkupShape } from '../../../../contract/drawings.ts';
import type { Id } from '../../../../contract/operation.ts';
import type { Row } from '../../../../schema/tables.ts';
import { api } from '../../../api.ts';
import { act, toast, useRead } from '../../../kit/index.ts';
import { useErrorToast } from '../use-error-toast.ts';
import { isOnPage, markupsOnPage, type Place } from './markups.ts';

interface UndoEntry {
  sheetId: string;
  page: number;
  type: 'markup' | 'pin';
  id: string;
  /** What the pin entered in the deficiency register, as it was stored. */
  deficiency?: Row<'deficiency_items'>;
}

async function storedDeficiency(project: Id, id: Id): Promise<Row<'deficiency_items'> | undefined> {
  const answer = await api.getDeficiencies(project);
  return answer.success ? answer.data.find(item => item.id === id) : undefined;
}

/** Takes back the record that a pin entered, unless somebody has changed it since. */
async function removeDeficiency(entered: Row<'deficiency_items'>): Promise<void> {
  const now = await storedDeficiency(entered.project_id!, entered.id);
  if (!now) return;
  if (JSON.stringify(now) === JSON.stringify(entered)) await act(() => api.deleteDeficiency(entered.id));
  else toast(`"${now.description}" was changed meanwhile and stays in Deficiency Tracking`, { duration: 6000 });
}

/** The markups and pins of one page of a sheet. Nothing is read without a sheet. */
export function usePageMarks(sheetId: string | undefined, page: number) {
  const markupRows = useRead(api.drawings.listMarkups, sheetId);
  const pinRows = useRead(api.drawings.listPins, sheetId);
  return {
    markups: useMemo(() => markupsOnPage(markupRows.data ?? [], page), [markupRows.data, page]),
    pins: useMemo(() => (pinRows.data ?? []).filter(pin => isOnPage(pin, page)), [pinRows.data, page]),
    markupsError: markupRows.error,
    pinsError: pinRows.error,
  };
}

/** The marks of the current page and their actions. Undo covers what was added to this page since the sheet was opened. */
export function useMarks(project: Id, sheetId: string, page: number) {
  const { markups, pins, markupsError, pinsError } = usePageMarks(sheetId, page);
  useErrorToast(markupsError && 'Could not load sheet markups');
  useErrorToast(pinsError && 'Could not load sheet pins');

  const [selectedId, select] = useState<string>();
  const [added, setAdded] = useState<UndoEntry[]>([]);
  // Drop the previous sheet's entries, including one whose save finished after the sheet had changed.
  if (added.some(entry => entry.sheetId !== sheetId)) setAdded(added.filter(entry => entry.sheetId === sheetId));
  const remember = (entry: Omit<UndoEntry, 'sheetId' | 'page'>) => setAdded(entries => [...entries, { sheetId, page, ...entry }]);
  const forget = (id: string) => setAdded(entries => entries.filter(entry => entry.id !== id));

  const lastAdded = added.findLast(entry => entry.page === page);

  async function removeMarkup(id: string): Promise<void> {
    const outcome = await act(() => api.drawings.deleteMarkup(id), { failed: () => 'Could not delete markup — please try again' });
    if (outcome.ok) forget(id);
  }

  return {
    markups,
    pins,
    selectedId: markups.find(({ id }) => id === selectedId)?.id,
    select,
    canUndo: lastAdded !== undefined,
    removeMarkup,

    /** Resolves to whether it was saved. */
    async addMarkup(shape: MarkupShape): Promise<boolean> {
      const failed = () => `${shape.type === 'text' ? 'Text annotation' : 'Markup'} save failed — please try again`;
      const outcome = await act(() => api.drawings.saveMarkup(sheetId, { ...shape, page }), { failed });
      if (outcome.ok) remember({ type: 'markup', id: outcome.value.markupId });
      return outcome.ok;
    },

    async addPin({ x, y }: Place, deficiency: Id | undefined): Promise<boolean> {
      const outcome = await act(() => api.drawings.pinDeficiency(sheetId, x, y, deficiency ?? '', page));
      if (outcome.ok) {
        const entered = deficiency === undefined ? undefined : await storedDeficiency(project, deficiency);
        remember({ type: 'pin', id: outcome.value.pinId, deficiency: entered });
      }
      return outcome.ok;
    },

    async undo(): Promise<void> {
      if (!lastAdded) return;
      const { type, id, deficiency } = lastAdded;
      forget(id);
      if (type === 'markup') return removeMarkup(id);
      const removed = await act(() => api.drawings.deletePin(id));
      if (removed.ok && deficiency) await removeDeficiency(deficiency);
    },
  };
}

export type Marks = ReturnType<typeof useMarks>;
