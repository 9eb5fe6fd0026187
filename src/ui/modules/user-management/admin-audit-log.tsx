import { localDateAndTime, storedMoment } from '../../../rules/values/dates.ts';
import type { Row } from '../../../schema/tables.ts';
import { api } from '../../api.ts';
import { type Column, Modal, Table, useRead } from '../../kit/index.ts';
import { sessionToken } from '../../shell/index.ts';

type Entry = Row<'admin_audit_log'>;

const NEWEST = 200;
const SHOWN_OF_VALUE = 80;

export const formatAdminTime = (value: unknown): string => localDateAndTime(storedMoment(value as string));

const targetOf = ({ target_type: type, target_id: id, after_value: after }: Entry) =>
  (type ? `${type}#${id ?? ''}` : '—') + (after ? ` · ${after.slice(0, SHOWN_OF_VALUE)}` : '');

const COLUMNS: Column<Entry>[] = [
  { key: 'at', label: 'Time', as: formatAdminTime, width: 190 },
  { key: 'actor_username', label: 'Who', width: 130 },
  { key: 'action', label: 'Action', show: entry => <strong>{entry.action}</strong>, width: 190 },
  { key: 'target_id', label: 'Target', show: entry => <span title={entry.after_value ?? undefined}>{targetOf(entry)}</span> },
];

const readEntries = async () => {
  const answer = await api.localAuth.auditLog({ token: sessionToken(), limit: NEWEST });
  return answer.ok ? answer.entries : [];
};

/** Who signed in and who changed which account. */
export function AdminAuditLogDialog({ onClose }: { onClose: () => void }) {
  const { data, loading } = useRead(readEntries);
  return (
    <Modal
      size="lg"
      title="Admin audit log"
      onClose={onClose}
      disableBackdropClose={false}
      footer={
        <button type="button" className="button" onClick={onClose}>
          Close
        </button>
      }
    >
      {loading ? (
        <p className="quiet">Loading…</p>
      ) : (
        <Table label="Admin audit log" columns={COLUMNS} data={data} emptyMessage="No audit entries yet." />
      )}
    </Modal>
  );
}
