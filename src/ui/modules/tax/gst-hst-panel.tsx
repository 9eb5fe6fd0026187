import { Download, RefreshCw } from 'lucide-react';
import { useEffect, useState } from 'react';
import type { GstHstFigures, GstHstPeriod, GstHstReconciliation as GstHstResult } from '../../../contract/accounting.ts';
import { companyRegion } from '../../../rules/values/company-address.ts';
import { quarterStart, todayIso } from '../../../rules/values/dates.ts';
import { dollars as money } from '../../../rules/values/money.ts';
import { plural } from '../../../rules/values/text.ts';
import { api } from '../../api.ts';
import {
  ActionButton,
  Badge,
  Card,
  type Column,
  downloadFile,
  FormField,
  Input,
  readAgainOnly,
  refuseIncompleteDate,
  Select,
  Table,
  toast,
  useAppContext,
  useBusy,
  useNewDay,
  useRead,
} from '../../kit/index.ts';
import { useProjects } from '../../shell/index.ts';
import { gstHstCsv } from './rules.ts';
import { useLatest } from './use-latest.ts';

type Month = GstHstFigures & { period: string };

const NetOwing = ({ amount }: { amount: number }) => <span className={amount >= 0 ? 'text-red' : 'text-green'}>{money(amount)}</span>;

/** The table's context contains the totals. */
const COLUMNS: Column<Month, GstHstFigures>[] = [
  { key: 'period', label: 'Period' },
  { key: 'outputNetSales', label: 'Sales (Line 101)', align: 'right', as: money },
  { key: 'inputNetCost', label: 'Costs', align: 'right', as: money },
  { key: 'outputTax', label: 'Output Tax (105)', align: 'right', as: money },
  { key: 'inputTax', label: 'Input ITC (108)', align: 'right', as: money },
  {
    key: 'netOwing',
    label: 'Net Owing (109)',
    align: 'right',
    show: month => <NetOwing amount={month.netOwing} />,
    footer: (_months, totals) => <NetOwing amount={totals.netOwing} />,
  },
  {
    label: 'Docs',
    align: 'right',
    value: month => `${plural(month.claimCount, 'claim')} · ${month.costEntryCount} cost`,
    footer: (_months, totals) => `${totals.claimCount} · ${totals.costEntryCount}`,
  },
];

const quarterUntil = (day: string) => ({ fromDate: quarterStart(day)!, toDate: day });

/** Revenu Québec collects the QST, and from companies in Québec the GST as well. */
function QstNote() {
  const isOfQuebec = useAppContext(({ settings }) => companyRegion(settings) === 'QC');
  const { projects } = useProjects();
  if (!isOfQuebec && !projects.some(({ province }) => province === 'QC')) return null;
  return (
    <p>
      <strong>QST is not included.</strong> File {isOfQuebec ? 'GST and QST' : 'it'} with Revenu Québec.
    </p>
  );
}

export function GstHstReconciliation() {
  const [fields, setFields] = useState<GstHstPeriod>(() => ({ ...quarterUntil(todayIso()), accountingBasis: 'accrual' }));
  const { data, loading, error } = useRead(api.getGstHstReconciliation, fields);
  const latest = useLatest(data);
  // Never the figures of another period, except for the moment in which the new ones are worked out.
  const result = loading ? latest : data;
  useEffect(() => {
    if (error !== undefined) toast.error(`Failed to load reconciliation: ${error || 'unknown'}`);
  }, [error]);

  const change = (changes: GstHstPeriod) => setFields({ ...fields, ...changes });
  useNewDay((today, before) => {
    const proposed = quarterUntil(before);
    if (fields.fromDate === proposed.fromDate && fields.toDate === proposed.toDate) change(quarterUntil(today));
  });
  const [reload, reloading] = useBusy(async () => refuseIncompleteDate() || readAgainOnly(api.getGstHstReconciliation));
  const saveCsv = ({ fromDate, toDate, ...figures }: GstHstResult) =>
    refuseIncompleteDate() || downloadFile(gstHstCsv(figures), `gst-hst-reconciliation-${fromDate}-to-${toDate}.csv`, 'text/csv');

  return (
    <section className="card padded stack" aria-label="GST / HST Filing Reconciliation">
      <header className="line">
        <h2 className="grow">GST / HST Filing Reconciliation</h2>
        <span className="quiet">Output tax − Input ITC = net owing</span>
      </header>
      <div className="line">
        <h3>GST / HST Reconciliation</h3>
        <Badge tone="yellow">CRA GST34 helper · NOT a certified filing</Badge>
      </div>
      <div className="line inputs">
        <FormField label="From">
          <Input type="date" value={fields.fromDate} onChange={event => change({ fromDate: event.target.value })} />
        </FormField>
        <FormField label="To">
          <Input type="date" value={fields.toDate} onChange={event => change({ toDate: event.target.value })} />
        </FormField>
        <FormField label="Basis">
          <Select value={fields.accountingBasis} onChange={event => change({ accountingBasis: event.target.value as 'accrual' | 'cash' })}>
            <option value="accrual">Accrual (invoice date)</option>
            <option value="cash">Cash (payment date)</option>
          </Select>
        </FormField>
        <ActionButton label="Reload" icon={<RefreshCw className={loading || reloading ? 'turning' : undefined} />} run={reload} />
        <ActionButton label="CSV" icon={<Download />} disabled={!data} run={() => saveCsv(data!)} />
      </div>
      {!result && <p className="quiet">{error ?? 'Loading…'}</p>}
      {result?.months.length === 0 && (
        <p className="quiet">
          No progress claims or cost entries in this period. Adjust the date range or check that your data has been posted.
        </p>
      )}
      {result && result.months.length > 0 && (
        <Card padding={false}>
          <Table
            label="GST / HST by month"
            columns={COLUMNS}
            data={result.months}
            total={result.totals}
            context={result.totals}
            sortable={false}
          />
        </Card>
      )}
      <QstNote />
      <p className="quiet small">
        <strong>How to file:</strong> Take the bottom row totals and enter into CRA MyAccount &gt; File a Return. Line 101 = Sales. Line 105
        = Output Tax. Line 108 = Input ITC. Line 109 = Net (positive = pay CRA, negative = refund). This report is an aid, not a substitute
        for accountant review.
      </p>
    </section>
  );
}
