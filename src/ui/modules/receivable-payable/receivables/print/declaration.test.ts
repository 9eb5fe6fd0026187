import { expect, test } from 'vitest';
import { buildStatutoryDeclarationHtml } from './declaration.ts';

const prior = (status: string) => [{ claim_number: 1, status, gross_amount: 11_170, net_amount: 10_170 }];

test.each([
  ['paid', prior('Paid'), 'the sum of <b>$10,170.00</b>'],
  ['not paid', prior('approved'), 'the sum of <b>__________________</b>'],
  ['absent', [], 'This is the first progress payment claim under this contract.'],
])('with the prior claim %s the company swears to no more than it received', (_name, earlier, sworn) =>
  expect(buildStatutoryDeclarationHtml({ claims: [...earlier, { claim_number: 2 }], project: {}, settings: {} })).toContain(sworn),
);
