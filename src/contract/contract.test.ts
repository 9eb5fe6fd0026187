import { expect, test } from 'vitest';
import { tables } from '../schema/tables.ts';
import { channelOf, contract, operationsOf } from './index.ts';

test('no name is declared twice: one area would silently replace the operation of another', () => {
  const files = import.meta.glob<Record<string, unknown>>(['./*.ts', '!./index.ts', '!./*.test.ts'], { eager: true });
  const groups: unknown[] = Object.values(contract);
  const areas = Object.values(files)
    .flatMap(file => Object.values(file))
    .filter(area => typeof area === 'object' && !groups.includes(area));
  const names = areas.flatMap(area => Object.keys(area as object)).filter(name => name in contract);
  expect(names).toContain('getPermits');
  expect(names.filter((name, index) => names.indexOf(name) !== index)).toEqual([]);
});

test.each([
  ['getCostEntries', 'db:get-cost-entries'],
  ['getRFIs', 'db:get-rfis'],
  ['getRFIImpactRollup', 'db:get-rfi-impact-rollup'],
  ['getEquipmentPM', 'db:get-equipment-pm'],
  ['getNCRs', 'db:get-ncrs'],
  ['getCostItems', 'db:get-cost-entries'],
  ['deleteIncident', 'db:delete-safety-incident'],
  ['getCloseoutChecklist', 'db:get-closeout-steps'],
  ['print', 'print:to-pdf'],
  ['localAuth.setupAdmin', 'auth:setup-admin'],
  ['projectLock.forceTake', 'lock:force-take'],
  ['wiring.procurementToPO', 'wiring:procurement-to-po'],
  ['wiring.approveChangeOrder', 'wiring:approve-co'],
  ['tile.getPageMeta', 'tile:page-meta'],
])('%s is answered on %s', (method, channel) => {
  expect(channelOf(method)).toBe(channel);
});

test('plain records name columns that their tables have, and save only where the row writer may write', () => {
  const faults = operationsOf(contract).flatMap(([path, { record }]) => {
    if (!record) return [];
    const { columns, rules } = tables[record.table];
    const named = [record.by, record.order, record.all?.order]
      .flatMap(text => text?.split(',') ?? [])
      .map(name => name.trim().replace('-', ''));
    const unknown = named.filter(name => name !== 'id' && !(name in columns));
    return [...unknown.map(name => `${path}: ${name}`), ...(record.act === 'save' && rules.closed ? [`${path}: closed`] : [])];
  });
  expect(faults).toEqual([]);
});
