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

const halfCents = JSON.stringify([
  { qty_completed: 0.5, unit_rate: 822.91 },
  { qty_completed: 1.5, unit_rate: 54.39 },
]);

test.each<[string, ClaimDocument, number[]]>([
  ['holdback and tax', { contract_amount: 1234.55, work_completed_to_date: 100 }, [1234.55, 123.46, 1111.09, 144.44, 1255.53]],
  ['unit prices: 411.46 + 81.59', { unit_items: halfCents, contract_type: 'unit-price' }, [493.05, 49.31, 443.74, 57.69, 501.43]],
  [
    'hours and markup: 33.34 + 3.33',
    { labour_hours: 0.5, labour_rate: 66.67, tm_markup_pct: 10, contract_type: 'time-material' },
    [36.67, 3.67, 33, 4.29, 37.29],
  ],
])('the amounts that are shown add up to the cent: %s', (_name, doc, expected) => {
  const { gross, holdback, subtotal, taxAmount, netThisClaim } = claimDocumentInCents(doc, { province: 'ON', isUS: false });
  expect([gross, holdback, subtotal, taxAmount, netThisClaim]).toEqual(expected);
});
