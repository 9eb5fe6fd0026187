import { expect, test } from 'vitest';
import { buildG702G703Html } from './g702.ts';

const claims = [50_000, 10_000].map((work, index) => ({
  id: index + 1,
  claim_number: index + 1,
  status: 'submitted',
  gross_amount: work + 100,
  tax_amount: 100,
  holdback_amount: work / 10,
}));
const roof = { description: 'Roof', scheduled_value: 45_000, prev_billed: 5000, this_period: 10_000 };
const footings = { description: 'Footings', scheduled_value: 60_000, prev_billed: 45_000, this_period: 0 };
const ROOF = 'Roof $45,000.00 $5,000.00 $10,000.00 $0.00 $15,000.00 33% $30,000.00 $1,500.00';
const OTHERS = '$60,000.00 $45,000.00 $0.00 $0.00 $45,000.00 75% $15,000.00 $4,500.00';
const TOTALS = 'TOTALS $105,000.00 $50,000.00 $10,000.00 $0.00 $60,000.00 57.14% $45,000.00 $6,000.00';

test.each([
  ['all lines', [roof, footings], 'Footings'],
  ['only the lines billed this period', [roof], 'Remainder of the contract, not itemized above'],
])('the continuation sheet adds up across and down with %s', (_name, lines, lastRow) => {
  const project = { contract_baseline_amount: 100_000 };
  const paper = buildG702G703Html({ claim: claims[1]!, claims, lines, project, settings: {}, coTotal: 5000 });
  expect(paper.replace(/(<[^>]+>|\s)+/g, ' ')).toContain(`1 ${ROOF} 2 ${lastRow} ${OTHERS} ${TOTALS}`);
});
