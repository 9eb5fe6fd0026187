/** The listed rates and what can be done to them. */
import { useContext, useEffect, useMemo, useRef, useState } from 'react';
import type { LibraryRate } from '../../../contract/estimating-library.ts';
import { plural } from '../../../rules/values/text.ts';
import { api } from '../../api.ts';
import { act, confirm, ModuleVisible, toast } from '../../kit/index.ts';
import { showAddDialog } from './add-dialog.tsx';

/** An empty text is no filter. */
export interface RateFilter {
  category: string;
  scope: string;
  q: string;
}

const SEARCH_PAUSE = 120;
const SILENT = { failed: () => '' };

/** Not `useRead`, which reads again after every write: an edited row would jump away from under the cursor, or out of the filter. */
export function useRates(filter: RateFilter) {
  const [list, setList] = useState<{ rates: LibraryRate[]; filter?: RateFilter; failed?: boolean }>({ rates: [] });
  const latestFilter = useRef(filter);
  latestFilter.current = filter;

  const actions = useMemo(() => {
    const changeRates = (change: (rates: LibraryRate[]) => LibraryRate[]) => setList(now => ({ ...now, rates: change(now.rates) }));

    async function reload() {
      const asked = latestFilter.current;
      const read = await act(() => api.listLibraryByCategory(asked), SILENT);
      if (asked === latestFilter.current) setList({ rates: read.ok ? read.value : [], filter: asked, failed: !read.ok });
    }

    return {
      reload,

      async add(place: Pick<RateFilter, 'category' | 'scope'>) {
        await showAddDialog(place);
        await reload();
      },

      async update({ id }: LibraryRate, changes: Partial<LibraryRate>) {
        const saved = await act(() => api.saveLibraryComponent({ id, ...changes }), { failed: 'Could not save' });
        if (saved.ok) changeRates(rates => rates.map(rate => (rate.id === id ? { ...rate, ...changes } : rate)));
      },

      async remove({ id, name }: LibraryRate) {
        const removed = await act(() => api.deleteLibraryComponent(id), {
          ask: { title: `Remove "${name}" from the library?`, message: 'This cannot be undone.', confirmLabel: 'Remove', danger: true },
          done: 'Item removed',
          failed: 'Could not delete',
        });
        if (removed.ok) changeRates(rates => rates.filter(rate => rate.id !== id));
      },

      /** Returns whether the scope is gone. */
      async removeScope(category: string, scope: string): Promise<boolean> {
        const title = `Remove the entire "${scope}" scope from "${category}"?`;
        if (!(await confirm({ title, message: 'All its rates will be deleted.', confirmLabel: 'Remove scope', danger: true })))
          return false;
        const listed = await act(() => api.listLibraryByCategory({ category, scope }), { failed: 'Could not delete' });
        if (!listed.ok) return false;
        let failures = 0;
        for (const { id } of listed.value) if (!(await act(() => api.deleteLibraryComponent(id), SILENT)).ok) failures++;
        if (failures > 0) toast.error(`${plural(failures, 'rate')} could not be removed`);
        else toast.success(`Removed scope "${scope}"`);
        await reload();
        return failures === 0;
      },

      /** Never forced: that would overwrite the scopes that the user has given. */
      async repairScopes() {
        const repaired = await act(() => api.repairLibraryScopes({ force: false }), {
          ask: {
            title: 'Re-apply proper sub-scope hierarchy?',
            message:
              'This patches rates that still have the legacy generic scope (e.g. all "Cladding" rows → ACM / EIFS / Fiber Cement / etc.).',
            confirmLabel: 'Repair',
          },
          done: ({ updated }) => (updated > 0 ? `Repaired ${plural(updated, 'rate scope')}` : 'Already up to date'),
          failed: 'Could not repair scopes',
        });
        if (repaired.ok) await reload();
      },
    };
  }, []);

  // Also on coming back into view: an estimate may have saved a rate meanwhile.
  const isVisible = useContext(ModuleVisible);
  useEffect(() => {
    if (!isVisible) return;
    const timer = setTimeout(actions.reload, filter.q ? SEARCH_PAUSE : 0);
    return () => clearTimeout(timer);
  }, [filter, isVisible, actions]);

  return { list, loading: list.filter !== filter, actions };
}

export type RateActions = ReturnType<typeof useRates>['actions'];
