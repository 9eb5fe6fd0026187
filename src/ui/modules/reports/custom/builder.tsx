import { Download, Printer, RefreshCw } from 'lucide-react';
import { useEffect, useMemo, useState } from 'react';
import {
  ActionButton,
  Banner,
  deliver,
  FigureTable,
  FormField,
  ReportNote,
  readAgain,
  Select,
  toast,
  useAppContext,
  useRead,
} from '../../../kit/index.ts';
import { Filters } from './filters.tsx';
import { columnsOf, countedRows, customReportDocument, exportCsv, type Preview } from './output.ts';
import { FIRST_QUERY, fitColumns, previewRows, type ReportQuery, ROW_LIMITS } from './rules.ts';
import { SavedReports } from './saved-reports.tsx';
import { reportDataSources } from './sources.ts';

interface ChooserProps {
  label: string;
  value: string | number;
  options: (readonly [value: string | number, label: string])[];
  disabled?: boolean;
  onChange: (value: string) => void;
}

const Chooser = ({ label, value, options, disabled, onChange }: ChooserProps) => (
  <FormField label={label}>
    <Select value={value} disabled={disabled} onChange={event => onChange(event.target.value)}>
      {options.map(([key, text]) => (
        <option key={key} value={key}>
          {text}
        </option>
      ))}
    </Select>
  </FormField>
);

const sourceNamed = (key: string) => reportDataSources.find(source => source.key === key)!;

/** Passed to company-wide sources, so that they are not read again when the active project changes. */
const NO_PROJECT = 0;

export function CustomReportBuilder() {
  const project = useAppContext(context => context.project);
  const [query, setQuery] = useState(FIRST_QUERY);
  const [name, setName] = useState('');
  const change = (changes: Partial<ReportQuery>) => setQuery({ ...query, ...changes });
  const { selectedFields, sortField } = query;
  const source = sourceNamed(query.sourceKey);

  const { data, loading, error } = useRead(source.load, source.scoped ? project?.id : NO_PROJECT);
  const failure = error && `Report failed: ${error}`;
  useEffect(() => {
    if (!failure) return;
    console.error('[CustomReportBuilder]', failure);
    toast.error(failure);
  }, [failure]);

  const fields = selectedFields.flatMap(key => source.fields.find(field => field.key === key) ?? []);
  const found = useMemo(() => previewRows(failure ? [] : (data ?? []), source.fields, query), [data, failure, source, query]);
  const sourceLabel = source.scoped && project ? `${project.name} · ${source.label}` : source.label;

  const chooseSource = (sourceKey: string) =>
    change({ sourceKey, selectedFields: fitColumns(selectedFields, sourceNamed(sourceKey).fields), filters: [], sortField: '' });
  function toggleColumn(key: string) {
    if (!selectedFields.includes(key)) return change({ selectedFields: [...selectedFields, key] });
    // Only selected fields can be chosen for sorting.
    change({ selectedFields: selectedFields.filter(other => other !== key), sortField: sortField === key ? '' : sortField });
  }

  return (
    <section className="report" data-company-wide={!source.scoped || undefined}>
      <header className="heading">
        <div>
          <h2>Custom Report Builder</h2>
          <p>Pick a data source, choose columns, apply filters, and export</p>
        </div>
      </header>
      <div className="card padded stack" data-no-print>
        <div className="builder-row">
          <Chooser
            label="Data Source"
            value={source.key}
            options={reportDataSources.map(({ key, label, scoped }) => [key, scoped ? `${label} (project-scoped)` : label])}
            onChange={chooseSource}
          />
          <SavedReports name={name} query={query} onName={setName} onLoad={setQuery} />
        </div>
        {source.scoped && !project && (
          <Banner tone="yellow">This data source is project-scoped. Select an active project to load data.</Banner>
        )}
        <h3>Columns ({fields.length} selected)</h3>
        <div className="line">
          {source.fields.map(({ key, label }) => (
            <button
              key={key}
              type="button"
              className="button"
              aria-pressed={selectedFields.includes(key)}
              onClick={() => toggleColumn(key)}
            >
              {label}
            </button>
          ))}
        </div>
        <Filters filters={query.filters} fields={source.fields} onChange={filters => change({ filters })} />
        <div className="builder-row">
          <Chooser
            label="Sort By"
            value={sortField}
            options={[['', 'None'], ...fields.map(({ key, label }) => [key, label] as const)]}
            onChange={key => change({ sortField: key })}
          />
          <Chooser
            label="Direction"
            value={query.sortDir}
            options={Object.entries({ asc: 'Ascending', desc: 'Descending' })}
            disabled={!sortField}
            onChange={direction => change({ sortDir: direction === 'desc' ? 'desc' : 'asc' })}
          />
          <Chooser
            label="Row Limit"
            value={query.rowLimit}
            options={ROW_LIMITS.map(limit => [limit, `${limit} rows`])}
            onChange={limit => change({ rowLimit: Number(limit) })}
          />
        </div>
      </div>
      <PreviewCard preview={{ name, sourceLabel, fields, ...found }} status={loading ? 'Loading…' : failure} />
    </section>
  );
}

/** `status` replaces the rows while they load or after a failed read. */
function PreviewCard({ preview, status }: { preview: Preview; status?: string }) {
  const { fields, rows } = preview;
  const note =
    status ||
    (fields.length === 0 && 'Select at least one column to see results') ||
    (rows.length === 0 && 'No rows match the current filters');
  return (
    <div className="card report-table">
      <div className="builder-line">
        <h3>Preview ({countedRows(preview)})</h3>
        <ActionButton label="Re-run" busyLabel="Loading…" icon={<RefreshCw />} run={readAgain} />
        <ActionButton label="CSV" icon={<Download />} disabled={Boolean(note)} run={() => exportCsv(preview)} />
        <ActionButton
          label="Print"
          icon={<Printer />}
          disabled={Boolean(note)}
          run={() => deliver(customReportDocument(preview), 'preview')}
        />
      </div>
      {note ? <ReportNote>{note}</ReportNote> : <FigureTable title="Preview" columns={columnsOf(fields)} rows={rows} sortable={false} />}
    </div>
  );
}
