import { expect, test } from 'vitest';
import { buildReleaseInvoice } from './print.ts';

test.each([
  ['ON', 1300, ['HST 13%'], ['$1,300.00', '$11,300.00']],
  ['ON', 0, [], ['$10,000.00']],
  ['NS', 1500, ['HST 15%'], ['HST 15% # 8123', '$11,500.00']],
  ['QC', 1497.5, ['GST 5%', 'QST 9.975%'], ['$500.00', '$997.50', '$11,497.50']],
])('the invoice of a release in %s with a tax of %d names the taxes %j', (province, tax_amount, taxes, amounts) => {
  const paper = JSON.stringify(buildReleaseInvoice({ amount: 10_000, tax_amount }, { province }, { hst_number: '8123' }));
  expect(paper.match(/[GHQ]ST [\d.]+%(?= on released holdback)/g) ?? []).toEqual(taxes);
  for (const amount of amounts) expect(paper).toContain(amount);
});
