import { expect, test } from 'vitest';
import {
  changeOrderNumbers,
  dailyReportNumbers,
  holdbackInvoices,
  nextInSeries,
  nextOrderNumber,
  ordersOfYear,
  projectCodes,
  typedChangeOrderNumbers,
} from './numbering.ts';

const june = projectCodes(new Date(2026, 5, 30));

test.each([
  [june, ['PROJ-2026-MAY-007'], 'PROJ-2026-JUN-001'],
  [june, ['PROJ-2026-JUN-001', 'PROJ-2026-JUN-010', 'PROJ-2026-JUN-004-B', null], 'PROJ-2026-JUN-011'],
  [june, ['PROJ-2026-JUN-999'], 'PROJ-2026-JUN-1000'],
  [ordersOfYear(2025), ['PO-2025-002', 'PO-2025-12A', 'po-2025-030', 'PO-2024-090'], 'PO-2025-013'],
  [changeOrderNumbers, ['9', '10', 'CO-004', 'EX-90', '7 rev'], 'CO-011'],
  [typedChangeOrderNumbers, ['12', 'CO13', 'co-009', '12345'], '14'],
  [holdbackInvoices, ['HB-002', ''], 'HB-003'],
  [dailyReportNumbers, ['009', '12-A', 'first'], '013'],
])('%j after %j is %s', (series, existing, next) => expect(nextInSeries(existing, series)).toBe(next));

test.each([
  [[], 'PO-001'],
  [['PO-007', 'PO-2026-004', 'S-12'], 'PO-008'],
  // The latest, not the highest; what is taken is skipped.
  [['PO-009', 'PO-010', 'PO-008'], 'PO-011'],
  // Only a number in capitals is counted on from.
  [['PO-099', 'po-012'], 'PO-001'],
])('after the orders %j the service makes %s', (existing, next) => expect(nextOrderNumber(existing)).toBe(next));
