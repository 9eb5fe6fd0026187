import { useMemo, useState } from 'react';
import type { MarkupShape } from '../../../../contract/drawings.ts';
import type { Id } from '../../../../contract/operation.ts';
import { api } from '../../../api.ts';
import { act, useRead } from '../../../kit/index.ts';
import { useErrorToast } from '../use-error-toast.ts';
import { isOnPage, markupsOnPage, type Place } from './markups.ts';

interface UndoEntry {
  sheetId: string;
  type: 'markup' | 'pin';
  id: string;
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

/** The marks of the current page and their actions. Undo covers what was added since the sheet was opened. */
export function useMarks(sheetId: string, page: number) {
  const { markups, pins, markupsError, pinsError } = usePageMarks(sheetId, page);
  useErrorToast(markupsError && 'Could not load sheet markups');
  useErrorToast(pinsError && 'Could not load sheet pins');

  const [selectedId, select] = useState<string>();
  const [added, setAdded] = useState<UndoEntry[]>([]);
  // Drop the previous sheet's entries, including one whose save finished after the sheet had changed.
  if (added.some(entry => entry.sheetId !== sheetId)) setAdded(added.filter(entry => entry.sheetId === sheetId));
  const remember = (type: UndoEntry['type'], id: string) => setAdded(entries => [...entries, { sheetId, type, id }]);
  const forget = (id: string) => setAdded(entries => entries.filter(entry => entry.id !== id));

  async function removeMarkup(id: string): Promise<void> {
    const outcome = await act(() => api.drawings.deleteMarkup(id), { failed: () => 'Could not delete markup — please try again' });
    if (outcome.ok) forget(id);
  }

  return {
    markups,
    pins,
    selectedId: markups.find(({ id }) => id === selectedId)?.id,
    select,
    canUndo: added.length > 0,
    removeMarkup,

    /** Resolves to whether it was saved. */
    async addMarkup(shape: MarkupShape): Promise<boolean> {
      const failed = () => `${shape.type === 'text' ? 'Text annotation' : 'Markup'} save failed — please try again`;
      const outcome = await act(() => api.drawings.saveMarkup(sheetId, { ...shape, page }), { failed });
      if (outcome.ok) remember('markup', outcome.value.markupId);
      return outcome.ok;
    },

    async addPin({ x, y }: Place, deficiency: Id | undefined): Promise<boolean> {
      const outcome = await act(() => api.drawings.pinDeficiency(sheetId, x, y, deficiency ?? '', page));
      if (outcome.ok) remember('pin', outcome.value.pinId);
      return outcome.ok;
    },

    async undo(): Promise<void> {
      const last = added.at(-1);
      if (!last) return;
      forget(last.id);
      await (last.type === 'pin' ? act(() => api.drawings.deletePin(last.id)) : removeMarkup(last.id));
    },
  };
}

export type Marks = ReturnType<typeof useMarks>;
