import type { PayrollDetail, PayrollPeriod } from '../../../rules/labour/payroll.ts';
import { roundCents as roundHundredths } from '../../../rules/values/money.ts';
import { type CsvForm, csvText } from '../../kit/import-export/csv.ts';

const PAYROLL_CSV: CsvForm = { quote: 'needed', lineEnd: '\r\n', lastLineEnd: true };

export const hoursText = (hours: unknown): string => roundHundredths(hours).toFixed(2);

/** One row for each worker and earning code that has hours. */
export function payrollHoursCsv({ summary, periodStart, periodEnd }: PayrollPeriod): string {
  const earnings = summary.flatMap(({ employee, regular, overtime }) => [
    { employee, code: 'REG', hours: regular },
    { employee, code: 'OT', hours: overtime },
  ]);
  return csvText<(typeof earnings)[number]>(
    [
      { label: 'Employee Name', value: row => row.employee },
      { label: 'Employee ID', value: () => '' },
      { label: 'Pay Period Start', value: () => periodStart },
      { label: 'Pay Period End', value: () => periodEnd },
      { label: 'Earning Code', value: row => row.code },
      { label: 'Hours', value: row => hoursText(row.hours) },
    ],
    earnings.filter(({ hours }) => hours !== 0),
    PAYROLL_CSV,
  );
}

export const payrollDetailCsv = ({ detail }: PayrollPeriod): string =>
  csvText<PayrollDetail>(
    [
      { label: 'Employee Name', value: row => row.employee },
      { label: 'Date', value: row => row.date },
      { label: 'Project', value: row => row.project },
      { label: 'Scope', value: row => row.scope },
      { label: 'Trade', value: row => row.trade },
      { label: 'Hours', value: row => hoursText(row.hours) },
      { label: 'Needs Review (geofence)', value: row => (row.needsReview ? 'Yes' : '') },
    ],
    detail,
    PAYROLL_CSV,
  );
