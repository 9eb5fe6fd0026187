import { FileText, LayoutGrid, List, Pencil, SearchX } from 'lucide-react';
import { useState } from 'react';
import { searchable } from '../../../../rules/values/values.ts';
import type { Row } from '../../../../schema/tables.ts';
import { ActionButton, EmptyState, SearchField, Select, showDialog, useMayWrite, useStored } from '../../../kit/index.ts';
import { ToolButton } from '../tool-button.tsx';
import { RenameSheet } from './rename-sheet.tsx';
import { SheetThumbnail } from './sheet-thumbnail.tsx';

type Sheet = Row<'drawing_sheets'>;

interface SheetLogProps {
  sheets: Sheet[];
  loading: boolean;
  onView(sheet: Sheet): void;
  onPublish?(): unknown;
}

const ALL = 'All';

const rename = (sheet: Sheet) => showDialog(close => <RenameSheet sheet={sheet} close={close} />);

/** The current sheets of a set, as a list or as a grid of previews. */
export function SheetLog({ sheets, loading, onView, onPublish }: SheetLogProps) {
  const mayWrite = useMayWrite();
  const [search, setSearch] = useState('');
  const [chosenDiscipline, setDiscipline] = useState(ALL);
  const [view, setView] = useStored('drawings:sheetLogView', 'list');
  const isGrid = view === 'grid';

  const disciplines = [ALL, ...new Set(sheets.flatMap(sheet => sheet.discipline || []))];
  const discipline = disciplines.includes(chosenDiscipline) ? chosenDiscipline : ALL;
  const shown = sheets.filter(
    sheet =>
      (discipline === ALL || sheet.discipline === discipline) &&
      [sheet.sheet_number, sheet.sheet_title].some(text => searchable(text).includes(searchable(search))),
  );

  const card = (sheet: Sheet) => (
    <li key={sheet.id} className="card">
      <button type="button" title={sheet.sheet_number || 'Untitled'} onClick={() => onView(sheet)}>
        <SheetThumbnail sheet={sheet} />
        <b className="cut">{sheet.sheet_number || <i>Untitled</i>}</b>
      </button>
      {mayWrite && <ActionButton iconOnly label="Rename" icon={<Pencil />} run={() => rename(sheet)} />}
    </li>
  );
  const row = (sheet: Sheet) => (
    <li key={sheet.id}>
      <button type="button" onClick={() => onView(sheet)}>
        <FileText />
        <b className="cut">{sheet.sheet_number || <i>Untitled PDF</i>}</b>
        <span className="cut quiet">{sheet.sheet_title}</span>
      </button>
      {mayWrite && <ActionButton label="Rename" hint="Rename" tone="quiet" run={() => rename(sheet)} />}
      <ActionButton label="Open" run={() => onView(sheet)} />
    </li>
  );

  return (
    <>
      <div className="filters" data-no-print>
        <SearchField placeholder="Search sheets…" value={search} onChange={setSearch} />
        <Select aria-label="Discipline" value={discipline} onChange={event => setDiscipline(event.target.value)}>
          {disciplines.map(name => (
            <option key={name}>{name}</option>
          ))}
        </Select>
        <ToolButton label="List view" icon={List} pressed={!isGrid} run={() => setView('list')} />
        <ToolButton label="Grid view" icon={LayoutGrid} pressed={isGrid} run={() => setView('grid')} />
        {onPublish && <ActionButton label="Publish Current" run={onPublish} />}
      </div>
      {shown.length > 0 && <ul className={isGrid ? 'sheet-grid' : 'card row-list sheet-list'}>{shown.map(isGrid ? card : row)}</ul>}
      {shown.length === 0 && !loading && <EmptyState icon={<SearchX />} title="No sheets match" />}
    </>
  );
}
