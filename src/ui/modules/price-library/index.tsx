import { LoaderCircle, Plus, Wrench } from 'lucide-react';
import { useCallback, useMemo, useState } from 'react';
import type { LibraryCategory, LibraryRate } from '../../../contract/estimating-library.ts';
import { dollars } from '../../../rules/values/money.ts';
import { plural } from '../../../rules/values/text.ts';
import { num, sumOf } from '../../../rules/values/values.ts';
import { api } from '../../api.ts';
import { ActionButton, Banner, SearchField, Skeleton, useMayWrite, useRead } from '../../kit/index.ts';
import { CategoryList, ScopeStrip } from './categories.tsx';
import { toneAt } from './choices.ts';
import { RateTable } from './rate-table.tsx';
import { type RateFilter, useRates } from './rates.ts';
import './price-library.css';

const NO_CATEGORIES: LibraryCategory[] = [];

function Title({ category, scope, scopes }: RateFilter & { scopes: string[] }) {
  if (!category) return 'All Library Rates';
  return scope ? (
    <>
      Rates in <span className={`text-${toneAt(scopes.indexOf(scope))}`}>{scope}</span>
    </>
  ) : (
    <>
      {category} <span className="quiet small">— select a scope above</span>
    </>
  );
}

function Footer({ rates, showsAverages }: { rates: LibraryRate[]; showsAverages: boolean }) {
  const average = (key: keyof LibraryRate) => dollars(sumOf(rates, rate => num(rate[key])) / rates.length);
  return (
    <footer>
      <span>{plural(rates.length, 'item')}</span>
      {showsAverages && (
        <>
          <span>
            Avg labour: <strong>{average('default_labour_rate')}</strong>
          </span>
          <span>
            Avg material: <strong>{average('default_material_rate')}</strong>
          </span>
        </>
      )}
    </footer>
  );
}

export default function PriceLibraryModule() {
  const mayWrite = useMayWrite();
  const [filter, setFilter] = useState<RateFilter>({ category: '', scope: '', q: '' });
  const narrow = useCallback((changes: Partial<RateFilter>) => setFilter(now => ({ ...now, ...changes })), []);
  const { data: tree = NO_CATEGORIES } = useRead(api.listLibraryCategoryTree);
  const scopes = useMemo(() => [...new Set(tree.flatMap(entry => entry.scopes))], [tree]);
  const { list, loading, actions } = useRates(filter);
  const { category, scope } = filter;
  const [isEditing, setEditing] = useState(false);

  const selectCategory = useCallback((name: string) => narrow({ category: name, scope: '' }), [narrow]);
  const createCategory = useCallback(
    (name: string) => {
      selectCategory(name);
      actions.add({ category: name, scope: '' });
    },
    [selectCategory, actions],
  );
  async function removeScope(name: string) {
    if ((await actions.removeScope(category, name)) && name === scope) narrow({ scope: '' });
  }

  return (
    <div className="price-library" data-company-wide>
      <CategoryList tree={tree} selected={category} onSelect={selectCategory} onCreate={createCategory} />
      <div
        className="rates"
        onFocusCapture={event => setEditing(event.target.matches('.editable .input'))}
        onBlurCapture={() => setEditing(false)}
      >
        {category && (
          <ScopeStrip
            {...(tree.find(entry => entry.category === category) ?? { category, count: 0, scopes: [] })}
            selected={scope}
            onSelect={name => narrow({ scope: name })}
            onAdd={() => actions.add(filter)}
            onRemove={removeScope}
          />
        )}
        <header className="line">
          <h1 data-print-title>
            <Title {...filter} scopes={scopes} />
          </h1>
          <span className="count quiet">{loading ? <LoaderCircle aria-label="Loading" /> : `${list.rates.length} rates`}</span>
          <SearchField placeholder="Search rates…" value={filter.q} onChange={q => narrow({ q })} />
          {mayWrite && (
            <>
              <ActionButton
                label="Repair scopes"
                hint="Re-apply proper sub-scope hierarchy (ACM, EIFS, Fiber Cement, etc.)"
                icon={<Wrench />}
                run={actions.repairScopes}
              />
              <ActionButton label="Add Rate" tone="main" icon={<Plus />} run={() => actions.add(filter)} />
            </>
          )}
        </header>
        {mayWrite && list.rates.length > 0 && (
          <p className={`edit-hint quiet small ${isEditing ? 'editing' : ''}`}>Click any cell to edit. Enter to save · Esc to cancel.</p>
        )}
        {list.failed ? (
          <Banner tone="red">Could not load the list</Banner>
        ) : list.filter ? (
          <RateTable rates={list.rates} filter={list.filter} scopes={scopes} actions={actions} />
        ) : (
          <Skeleton />
        )}
        {list.rates.length > 0 && <Footer rates={list.rates} showsAverages={!!category} />}
      </div>
    </div>
  );
}
