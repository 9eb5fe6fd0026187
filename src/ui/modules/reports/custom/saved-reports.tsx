import { Save, Trash2 } from 'lucide-react';
import { type FormEvent, useId, useState } from 'react';
import { ActionButton, Input, stored, toast } from '../../../kit/index.ts';
import { type CustomReportDefinition, FIRST_QUERY, fitColumns, type ReportQuery } from './rules.ts';
import { reportDataSources } from './sources.ts';

const STORE_KEY = 'hbk.customReports';

/** The demo data and older versions keep records of other shapes under the same key. */
type StoredReport = Partial<CustomReportDefinition>;

function readSavedReports(): StoredReport[] {
  const list = stored.get<unknown>(STORE_KEY, []);
  return Array.isArray(list) ? list.filter(entry => entry && typeof entry === 'object') : [];
}

const listOf = <Item,>(value: Item[] | undefined): Item[] => (Array.isArray(value) ? value.filter(Boolean) : []);

function queryOf(report: StoredReport): ReportQuery | undefined {
  const source = reportDataSources.find(({ key }) => key === report.sourceKey);
  return (
    source && {
      sourceKey: source.key,
      selectedFields: fitColumns(listOf(report.selectedFields), source.fields),
      filters: listOf(report.filters),
      sortField: report.sortField ?? FIRST_QUERY.sortField,
      sortDir: report.sortDir ?? FIRST_QUERY.sortDir,
      rowLimit: report.rowLimit ?? FIRST_QUERY.rowLimit,
    }
  );
}

interface SavedReportsProps {
  name: string;
  query: ReportQuery;
  onName: (name: string) => void;
  onLoad: (query: ReportQuery) => void;
}

export function SavedReports({ name, query, onName, onLoad }: SavedReportsProps) {
  const [reports, setReports] = useState(readSavedReports);
  const nameId = useId();

  function keep(list: StoredReport[]): boolean {
    setReports(list);
    return stored.trySet(STORE_KEY, list);
  }

  function save(event: FormEvent) {
    event.preventDefault();
    if (!name.trim()) return toast.error('Enter a name for this report');
    const others = reports.filter(report => report.name !== name);
    if (!keep([...others, { id: Date.now(), name, ...query }])) toast.error('Could not save report — storage unavailable');
    onName('');
  }

  function load(report: StoredReport) {
    const loaded = queryOf(report);
    if (!loaded) return toast.error('This report has no known data source');
    onLoad(loaded);
    onName(String(report.name ?? ''));
  }

  return (
    <div className="field">
      <label htmlFor={nameId}>Save / Load</label>
      <form className="builder-line" onSubmit={save}>
        <Input id={nameId} placeholder="Report name…" value={name} onChange={event => onName(event.target.value)} />
        <button type="submit" className="icon-button" title="Save report" aria-label="Save report">
          <Save />
        </button>
      </form>
      {reports.length > 0 && (
        <div className="line">
          <span className="quiet small">Saved Reports ({reports.length})</span>
          {reports.map((report, index) => (
            <span key={index} className="saved-report">
              <button type="button" className="link" onClick={() => load(report)}>
                {String(report.name ?? '—')}
              </button>
              <ActionButton
                iconOnly
                label={`Delete ${report.name ?? 'report'}`}
                icon={<Trash2 />}
                run={() => keep(reports.filter(other => other !== report))}
              />
            </span>
          ))}
        </div>
      )}
    </div>
  );
}
