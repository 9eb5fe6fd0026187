import { expect, test } from 'vitest';
import { claimSettlement } from '../../../../../rules/billing/settlement.ts';
import { buildStatutoryDeclarationHtml } from './declaration.ts';

const prior = (status: string) => [{ id: 1, claim_number: 1, status, gross_amount: 11_170, net_amount: 10_170 }];
const receipts = [{ claim_id: 1, amount: 9605 }];
const credits = [{ claim_id: 1, amount: 500, tax_amount: 65 }];

test.each([
  ['marked paid', prior('Paid'), [[], []], 'the sum of <b>$10,170.00</b>'],
  ['settled by a receipt and a credit note', prior('paid'), [receipts, credits], 'the sum of <b>$9,605.00</b>'],
  ['not paid', prior('approved'), [receipts, []], 'the sum of <b>__________________</b>'],
  ['absent', [], [[], []], 'This is the first progress payment claim under this contract.'],
])('with the prior claim %s the company swears to no more than it received', (_name, earlier, [payments, creditNotes], sworn) => {
  const claims = [...earlier, { claim_number: 2 }];
  const settlementOf = (claim: object) => claimSettlement(claim, payments, creditNotes);
  expect(buildStatutoryDeclarationHtml({ claims, settlementOf, project: {}, settings: {} })).toContain(sworn);
});

test.each([
  ['Vancouver', 'BC'],
  ['', 'NS'],
])('a company in "%s" declares for a job in Nova Scotia in the province %s', (company_city, province) => {
  const settings = { company_city, company_province: 'BC' };
  const paper = buildStatutoryDeclarationHtml({
    claims: [],
    settlementOf: claim => claimSettlement(claim, [], []),
    project: { province: 'NS' },
    settings,
  });
  expect(paper).toContain(`in the Province of <span class="blank">${province}</span>`);
});
