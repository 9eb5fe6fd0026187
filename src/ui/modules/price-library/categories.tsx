import { Check, Plus, X } from 'lucide-react';
import { memo, useState } from 'react';
import type { LibraryCategory } from '../../../contract/estimating-library.ts';
import { plural } from '../../../rules/values/text.ts';
import { searchable, sumOf } from '../../../rules/values/values.ts';
import { ActionButton, Input, SearchField, useMayWrite } from '../../kit/index.ts';
import { toneAt } from './choices.ts';

const Dot = ({ index }: { index: number }) => <span className={`dot text-${toneAt(index)}`} />;

function NewCategory({ onName }: { onName: (name: string) => void }) {
  const [name, setName] = useState<string>();
  if (name === undefined) return <ActionButton label="New Category" icon={<Plus />} run={() => setName('')} />;
  const close = () => setName(undefined);
  const finish = () => {
    close();
    if (name.trim()) onName(name.trim());
  };
  return (
    <div className="new-category">
      <Input
        autoFocus
        aria-label="Category name"
        placeholder="Category name…"
        value={name}
        onChange={event => setName(event.target.value)}
        onKeyDown={event => {
          if (event.key === 'Escape') close();
          if (event.key !== 'Enter') return;
          event.preventDefault();
          finish();
        }}
      />
      <ActionButton iconOnly label="Create category" icon={<Check />} run={finish} />
      <ActionButton iconOnly label="Close" icon={<X />} run={close} />
    </div>
  );
}

interface CategoryListProps {
  tree: LibraryCategory[];
  /** Empty for all. */
  selected: string;
  onSelect: (category: string) => void;
  onCreate: (category: string) => void;
}

export const CategoryList = memo(({ tree, selected, onSelect, onCreate }: CategoryListProps) => {
  const [filter, setFilter] = useState('');
  const listed = tree.filter(({ category }) => searchable(category).includes(searchable(filter)));
  const mayWrite = useMayWrite();
  return (
    <aside className="categories" data-no-print>
      <h2>Library</h2>
      <SearchField placeholder="Filter categories…" value={filter} onChange={setFilter} />
      <nav className="folder-list" aria-label="Categories">
        <button type="button" aria-current={!selected} onClick={() => onSelect('')}>
          <span className="cut">All Items</span>
          <span className="small">{sumOf(tree, ({ count }) => count)}</span>
        </button>
        {listed.map(({ category, count }, index) => (
          <button key={category} type="button" title={category} aria-current={category === selected} onClick={() => onSelect(category)}>
            <Dot index={index} />
            <span className="cut">{category}</span>
            <span className="small">{count}</span>
          </button>
        ))}
        {listed.length === 0 && (
          <p className="quiet">{filter ? `No match for "${filter}"` : 'No categories yet. Add an item to create one.'}</p>
        )}
      </nav>
      {mayWrite && <NewCategory onName={onCreate} />}
    </aside>
  );
});

interface ScopeStripProps extends LibraryCategory {
  /** Empty for all. */
  selected: string;
  onSelect: (scope: string) => void;
  onAdd: () => unknown;
  onRemove: (scope: string) => unknown;
}

export function ScopeStrip({ category, count, scopes, selected, onSelect, onAdd, onRemove }: ScopeStripProps) {
  const mayWrite = useMayWrite();
  return (
    <section className="card scopes" aria-label="Scopes">
      <header>
        <div>
          <h3>Scopes in {category}</h3>
          <p className="quiet small">{plural(scopes.length, 'scope')} · click to load components</p>
        </div>
        {mayWrite && <ActionButton label="Add Scope" icon={<Plus />} run={onAdd} />}
      </header>
      <div className="line">
        <span className="scope-choice">
          <button type="button" aria-pressed={!selected} onClick={() => onSelect('')}>
            All <span className="small">{count}</span>
          </button>
        </span>
        {scopes.map((scope, index) => (
          <span key={scope} className="scope-choice">
            <button type="button" aria-pressed={scope === selected} onClick={() => onSelect(scope)}>
              <Dot index={index} />
              {scope}
            </button>
            {mayWrite && <ActionButton iconOnly tone="danger" label={`Remove "${scope}" scope`} icon={<X />} run={() => onRemove(scope)} />}
          </span>
        ))}
        {scopes.length === 0 && <span className="quiet">No scopes yet — click "Add Scope" to add the first one.</span>}
      </div>
    </section>
  );
}
