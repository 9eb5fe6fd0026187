import { Download } from 'lucide-react';
import { useState } from 'react';
import { exactDateAndTime, todayIso } from '../../../../rules/values/dates.ts';
import { api } from '../../../api.ts';
import { ActionButton, act, Badge, Banner, type Column, csvText, StatusBadge, Table } from '../../../kit/index.ts';
import { cloudErrorText, complianceApi, useAuth } from '../../../shell/index.ts';
import { SECURITY_EVENT_TYPES } from '../choices.ts';
import { readSecurityEvents, type SecurityEvent } from '../rules.ts';

const COLUMNS = [
  { key: 'time', label: 'Timestamp', fit: true, as: exactDateAndTime },
  { key: 'type', label: 'Event Type', show: event => <StatusBadge status={event.type} of={SECURITY_EVENT_TYPES} /> },
  { key: 'user', label: 'User' },
  { key: 'address', label: 'IP Address', fit: true },
] satisfies Column<SecurityEvent>[];

/** Quotes every cell, but not the header. */
function eventsCsv(events: SecurityEvent[]): string {
  const columns = COLUMNS.map(({ key, label }) => ({ label, value: (event: SecurityEvent) => event[key] }));
  return csvText(columns, events, { quote: 'always', lineEnd: '\n' }).replace(/^.*/, header => header.replaceAll('"', ''));
}

async function exportEvents(events: SecurityEvent[]): Promise<void> {
  const failed = () => 'Export failed';
  const dialog = { defaultPath: `security-events-${todayIso()}.csv`, filters: [{ name: 'CSV', extensions: ['csv'] }] };
  const chosen = await act(() => api.fileSaveDialog(dialog), { failed });
  const path = chosen.ok && chosen.value;
  if (path) await act(() => api.writeTextFile(path, eventsCsv(events)), { done: 'Security events exported', failed });
}

export function SecurityEventLog() {
  const { mode, accessToken } = useAuth();
  const [events, setEvents] = useState<SecurityEvent[]>();
  const [error, setError] = useState<string>();
  const load = async () => {
    try {
      setEvents(readSecurityEvents(await complianceApi.getSecurityEvents(accessToken, { limit: 100 })));
    } catch (failure) {
      setError(cloudErrorText(failure) || 'Failed to load security events');
    }
  };

  return (
    <>
      <div className="row ruled">
        <h3>
          Security Event Log <Badge tone="blue">Cloud</Badge>
        </h3>
        {events?.[0] && <ActionButton label="Export CSV" icon={<Download />} run={() => exportEvents(events)} />}
      </div>
      {mode === 'offline' ? (
        <p className="quiet">Security event log requires cloud connection.</p>
      ) : error ? (
        <Banner tone="red" role="alert">
          {error}
        </Banner>
      ) : events ? (
        <Table label="Security Event Log" columns={COLUMNS} data={events} emptyMessage="No security events found." />
      ) : (
        <div>
          <ActionButton label="Load events" busyLabel="Loading…" run={load} />
        </div>
      )}
    </>
  );
}
