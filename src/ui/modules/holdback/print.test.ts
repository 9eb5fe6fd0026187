import { expect, test } from 'vitest';
import { buildReleaseInvoice } from './print.ts';

test.each([
  [1300, true, '$11,300.00'],
  [0, false, '$10,000.00'],
])('the invoice of a release with a tax of %d names that tax: %s', (tax_amount, isNamed, due) => {
  const paper = JSON.stringify(buildReleaseInvoice({ amount: 10_000, tax_amount }, { province: 'ON' }, {}));
  expect(paper.includes('on released holdback')).toBe(isNamed);
  expect(paper).toContain(due);
});
