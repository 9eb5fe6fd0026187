import { expect, test } from 'vitest';
import { type ClaimDocument, calcClaimDocument, claimDocumentInCents } from './claim-documents.ts';

const stipulated = { contract_amount: 100_000, work_completed_to_date: 25, materials_on_site: 2000, previous_certificates: 10_000 };
const costs = { labour_cost: 10_000, material_cost: 5000, equipment_cost: 1000, sub_cost: 4000, fee_pct: 10 };
const hours = { labour_hours: 40, labour_rate: 85, tm_materials: 600, tm_markup_pct: 15 };
const unit_items = JSON.stringify([{ qty_completed: 10, unit_rate: '25' }, { qty_completed: 3.5, unit_rate: 100 }, { unit_rate: 9 }, null]);

test.each<[string, ClaimDocument & { tax_excluded?: 1 }, string, number, number]>([
  ['stipulated price', stipulated, 'ON', 25_000, 17_459],
  ['an unknown type', { ...stipulated, contract_type: 'other' }, 'BC', 25_000, 15_515],
  ['no holdback', { ...stipulated, holdback_pct: 0 }, 'ON', 25_000, 20_510],
  ['without tax', { ...stipulated, tax_excluded: 1 }, 'ON', 25_000, 14_300],
  ['in the United States', stipulated, 'TX', 25_000, 14_300],
  ['cost plus', { ...stipulated, ...costs, contract_type: 'cost-plus', materials_on_site: 0 }, 'ON', 22_000, 12_374],
  ['time and materials', { ...hours, contract_type: 'time-material' }, 'QC', 4600, 4759.965],
  ['unit prices', { unit_items, contract_type: 'unit-price' }, 'ON', 600, 610.2],
  ['unit prices that are no list', { unit_items: '{"a":1}', contract_type: 'unit-price', previous_certificates: 5 }, 'ON', 0, -5],
])('%s', (_name, doc, province, work, net) => {
  const totals = calcClaimDocument(doc, { province, isUS: province === 'TX' });
  expect(totals.workCompleted).toBeCloseTo(work, 6);
  expect(totals.netThisClaim).toBeCloseTo(net, 6);
});

test('the amounts that are shown add up to the cent', () =>
  expect(claimDocumentInCents({ contract_amount: 1234.55, work_completed_to_date: 100 }, { province: 'ON', isUS: false })).toMatchObject({
    gross: 1234.55,
    holdback: 123.46,
    subtotal: 1111.09,
    taxAmount: 144.44,
    netThisClaim: 1255.53,
  }));
