import { Download, RadioTower, RefreshCw } from 'lucide-react';
import { useMemo, useState } from 'react';
import { shortDate } from '../../../../rules/values/dates.ts';
import { idInWords } from '../../../../rules/values/text.ts';
import {
  ActionButton,
  Badge,
  type Column,
  csvText,
  EmptyState,
  Figures,
  readAgain,
  Select,
  saveTextAs,
  Table,
  useRead,
} from '../../../kit/index.ts';
import { type MemberActivity, useAuth, usersApi } from '../../../shell/index.ts';
import { ACTIVITY_PERIODS, activityFigures, activityPaper, mostEvents, type Sorting, type SortKey, sortedActivity } from './activity.ts';

const TOP_MODULES = 3;
const BAR = 80;

function exportActivityCsv(rows: readonly MemberActivity[], days: number): Promise<void> {
  const dialog = { defaultPath: `activity-${days}d.csv`, filters: [{ name: 'CSV', extensions: ['csv'] }] };
  const text = csvText(activityPaper(days), rows, { quote: 'always', lineEnd: '\r\n' });
  return saveTextAs(dialog, text, { done: 'CSV exported', failed: () => 'Export failed' });
}

const loadActivity = (token: string | null, days: number) => usersApi.activityReport(token, { days });

/** How much each member of the cloud team used the system. */
export function TeamActivityTab() {
  const { accessToken } = useAuth();
  const [days, setDays] = useState(30);
  const [sorting, setSorting] = useState<Sorting>({ key: 'totalEvents', down: true });
  const { data, loading, error } = useRead(loadActivity, accessToken, days);
  const users = error ? undefined : data?.users;
  const rows = useMemo(() => sortedActivity(users ?? [], sorting), [users, sorting]);

  return (
    <section className="register" data-company-wide>
      <header className="heading">
        <div>
          <h2>Activity — last {days} days</h2>
          <p>Per-user engagement across all modules.</p>
        </div>
        <div className="buttons">
          <Select aria-label="Period" value={days} onChange={event => setDays(Number(event.target.value))}>
            {ACTIVITY_PERIODS.map(period => (
              <option key={period} value={period}>
                Last {period} days
              </option>
            ))}
          </Select>
          <ActionButton iconOnly label="Refresh" icon={<RefreshCw />} run={readAgain} />
          <ActionButton label="Export CSV" icon={<Download />} disabled={rows.length === 0} run={() => exportActivityCsv(rows, days)} />
        </div>
      </header>
      {loading ? (
        <p className="line quiet" role="status">
          <span className="spinner" /> Loading activity…
        </p>
      ) : error ? (
        <EmptyState
          icon={<RadioTower />}
          title="Activity data requires cloud connection"
          message="Connect to the internet and try again to load per-user activity."
          action={<ActionButton label="Retry" run={readAgain} />}
        />
      ) : rows.length === 0 ? (
        <EmptyState title="No activity data for the selected period" />
      ) : (
        <Report rows={rows} users={users!} days={days} sorting={sorting} onSort={setSorting} />
      )}
    </section>
  );
}

interface ReportProps {
  rows: readonly MemberActivity[];
  /** Unsorted: in the order of the response. */
  users: readonly MemberActivity[];
  days: number;
  sorting: Sorting;
  onSort: (sorting: Sorting) => void;
}

function Report({ rows, users, days, sorting, onSort }: ReportProps) {
  const { active, mostActive, topEvents, averageModules } = activityFigures(users);
  const scale = mostEvents(users);
  const column = (key: SortKey, label: string, more: Column<MemberActivity> = {}): Column<MemberActivity> => ({
    key,
    label,
    head: <SortHead {...{ label, sorting, onSort }} column={key} />,
    ...more,
  });
  const columns: Column<MemberActivity>[] = [
    column('fullName', 'Name', {
      show: ({ fullName, email }) => (
        <span className="named">
          {fullName || <em className="quiet">—</em>} <small className="quiet">{email}</small>
        </span>
      ),
    }),
    column('lastLoginAt', 'Last Login', { as: shortDate }),
    column('lastActivityAt', 'Last Activity', { as: shortDate }),
    column('totalEvents', `Events (${days}d)`, {
      show: ({ totalEvents = 0 }) => (
        <span className="named">
          <span className="amount">{totalEvents}</span>
          <span className="bar" aria-hidden="true">
            <i style={{ width: (BAR * totalEvents) / scale }} />
          </span>
        </span>
      ),
    }),
    column('modulesUsed', 'Modules Used', { value: row => row.modulesUsed ?? 0 }),
    { label: 'Top Modules', sort: false, show: ({ modulesList = [] }) => <TopModules of={modulesList} /> },
  ];
  return (
    <>
      <Figures
        of={[
          { label: 'Active users', value: active, sub: `of ${users.length} total` },
          { label: 'Most active', value: <span className="cut">{mostActive}</span>, sub: `${topEvents} events` },
          { label: 'Avg modules / user', value: averageModules, sub: 'modules used' },
        ]}
      />
      <div className="card list">
        <Table label="Activity" columns={columns} data={rows as (MemberActivity & { id?: number })[]} />
      </div>
    </>
  );
}

function TopModules({ of: modules }: { of: readonly string[] }) {
  if (modules.length === 0) return '—';
  return (
    <span className="named">
      {modules.slice(0, TOP_MODULES).map(id => (
        <Badge key={id}>{idInWords(id)}</Badge>
      ))}
      {modules.length > TOP_MODULES && <small className="quiet">+{modules.length - TOP_MODULES} more</small>}
    </span>
  );
}

interface SortHeadProps {
  label: string;
  column: SortKey;
  sorting: Sorting;
  onSort: (sorting: Sorting) => void;
}

/** Sort descending first, so that the busiest and most recent members are on top. */
const SortHead = ({ label, column, sorting, onSort }: SortHeadProps) => {
  const sorted = sorting.key === column;
  return (
    <button type="button" onClick={() => onSort({ key: column, down: sorted ? !sorting.down : true })}>
      {label} {sorted ? sorting.down ? '↓' : '↑' : <span className="quiet">↕</span>}
    </button>
  );
};
