import { plural } from '../../../rules/text.ts';
import { Banner, type Column, formatCurrency, Modal, orDash, Table, useBusy } from '../../kit/index.ts';
import { PROJECT_STATUSES } from './choices.ts';
import { importProjects, type ProjectFile } from './import.ts';
import type { Draft } from './rules.ts';

const amount = { align: 'right', as: orDash(formatCurrency) } as const;

const COLUMNS: Column<Draft>[] = [
  { key: 'project_code', label: 'Code' },
  { key: 'name', label: 'Name' },
  { key: 'client', label: 'Client' },
  { key: 'location', label: 'Location' },
  { key: 'province', label: 'Province' },
  { key: 'status', label: 'Status', as: PROJECT_STATUSES.label },
  { key: 'contract_value', label: 'Contract Value', ...amount },
  { key: 'budget', label: 'Budget', ...amount },
  { key: 'start_date', label: 'Start Date', align: 'center' },
  { key: 'end_date', label: 'End Date', align: 'center' },
  { key: 'trade_type', label: 'Trade Type' },
];

/** What a file holds, before anything is stored. */
export function ImportPreview({ file: { projects, errors }, onClose }: { file: ProjectFile; onClose: () => void }) {
  const [run, importing] = useBusy(async () => {
    await importProjects(projects);
    onClose();
  });
  return (
    <Modal
      size="lg"
      title="Import Projects from CSV"
      onClose={onClose}
      onConfirm={projects.length > 0 ? run : undefined}
      confirmLabel={`Import ${plural(projects.length, 'Project')}`}
      confirmDisabled={importing}
      busyLabel="Importing…"
    >
      <div className="stack">
        {errors.length > 0 && (
          <Banner tone="red" role="alert">
            <div>
              <strong>Validation errors ({errors.length}) — these rows will be skipped:</strong>
              {errors.map(({ line, field, message }) => (
                <p key={`${line}${field}`}>
                  Row {line}: [{field}] {message}
                </p>
              ))}
            </div>
          </Banner>
        )}
        {projects.length === 0 ? (
          <p>No valid rows found in the CSV file.</p>
        ) : (
          <>
            <p>{plural(projects.length, 'project')} ready to import:</p>
            <Table columns={COLUMNS} data={projects} />
          </>
        )}
      </div>
    </Modal>
  );
}
