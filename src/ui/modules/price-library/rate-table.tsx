import { LibraryBig, Trash2 } from 'lucide-react';
import { memo, useMemo } from 'react';
import type { LibraryRate } from '../../../contract/estimating-library.ts';
import { dollars } from '../../../rules/values/money.ts';
import { num } from '../../../rules/values/values.ts';
import { ActionButton, aboveZero, Badge, type Column, Table, useMayWrite } from '../../kit/index.ts';
import { toneAt } from './choices.ts';
import { RateCell, TextCell, UnitCell } from './editable-cell.tsx';
import type { RateActions, RateFilter } from './rates.ts';

/** The table's context is the list of all scopes. The position in it decides the colour of a scope. */
type RateColumn = Column<LibraryRate, string[]>;

/** One element for all rows, so that a search does not render the icons again. */
const DELETE_ICON = <Trash2 />;

function columnsOf({ update, remove }: RateActions, showsCategory: boolean, mayWrite: boolean): RateColumn[] {
  const cell = <Key extends keyof LibraryRate>(rate: LibraryRate, key: Key, label: string) => ({
    rateId: rate.id,
    label,
    value: rate[key],
    onChange: (value: LibraryRate[Key]) => update(rate, { [key]: value }),
  });
  const rateColumn = (key: 'default_labour_rate' | 'default_material_rate', label: string): RateColumn => ({
    key,
    label,
    align: 'right',
    show: rate => <RateCell {...cell(rate, key, label)} />,
  });
  const columns: (RateColumn | false)[] = [
    {
      key: 'name',
      label: 'Name',
      least: '170px',
      show: rate => (
        <>
          <TextCell {...cell(rate, 'name', 'Name')} />
          <small>
            <TextCell {...cell(rate, 'description', 'Description')} />
          </small>
        </>
      ),
    },
    {
      key: 'scope',
      label: 'Scope',
      width: 125,
      show: (rate, scopes) => (
        <TextCell {...cell(rate, 'scope', 'Scope')}>
          {rate.scope ? <Badge tone={toneAt(scopes.indexOf(rate.scope))}>{rate.scope}</Badge> : <span className="quiet">+ scope</span>}
        </TextCell>
      ),
    },
    showsCategory && { key: 'category', label: 'Category', width: 125, show: rate => <TextCell {...cell(rate, 'category', 'Category')} /> },
    { key: 'unit', label: 'Unit', width: 76, show: rate => <UnitCell {...cell(rate, 'unit', 'Unit')} /> },
    rateColumn('default_labour_rate', 'Labour $/unit'),
    rateColumn('default_material_rate', 'Material $/unit'),
    {
      label: 'Total',
      align: 'right',
      value: rate => num(rate.default_labour_rate) + num(rate.default_material_rate),
      as: aboveZero(dollars),
    },
    mayWrite && {
      fit: true,
      show: rate => <ActionButton iconOnly tone="danger" label="Delete" icon={DELETE_ICON} run={() => remove(rate)} />,
    },
  ];
  return columns.filter(column => column !== false);
}

interface RateTableProps {
  rates: LibraryRate[];
  /** The filter with which `rates` were read. */
  filter: RateFilter;
  scopes: string[];
  actions: RateActions;
}

/** Memoised, so that typing in the search field does not render the table until the answer arrives. */
export const RateTable = memo(({ rates, filter, scopes, actions }: RateTableProps) => {
  const mayWrite = useMayWrite();
  const showsCategory = !filter.category;
  const columns = useMemo(() => columnsOf(actions, showsCategory, mayWrite), [actions, showsCategory, mayWrite]);
  const empty = filter.q
    ? { title: `No items matching "${filter.q}"` }
    : { title: 'No items here yet', message: 'Click "Add Item" to get started' };
  return (
    <Table
      tall
      virtual
      label="Rates"
      sortable={false}
      columns={columns}
      data={rates}
      // Keyed by position, so that a search reuses the existing rows. Creating new ones takes twice as long.
      rowKey={rate => rates.indexOf(rate)}
      context={scopes}
      pickedBy={filter}
      emptyMessage={{ icon: <LibraryBig />, ...empty }}
      emptyAction={mayWrite && !filter.q && <ActionButton label="Add Item" run={() => actions.add(filter)} />}
    />
  );
});
