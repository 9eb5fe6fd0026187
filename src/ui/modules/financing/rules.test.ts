import { expect, it } from 'vitest';
import {
  actualCostByDivision,
  drawEntry,
  glCashBalance,
  ledgerWithDraws,
  overCreditWarning,
  postedDepreciation,
  salesTaxPosition,
} from './rules.ts';

const loan = { id: 1, source_name: 'Loan', total_facility: 500 };
const draw = { id: 10, financing_source_id: 1, draw_number: 1, draw_date: '2025-03-01', amount: 100, status: 'funded' };

it('warns of a draw beyond the credit left by the other approved draws', () => {
  const rest = (amount: number) => ({ ...draw, id: 11, amount, status: 'Approved' });
  const pending = { ...draw, id: 12, amount: 9000, status: 'pending' };
  expect(overCreditWarning({ ...draw, amount: 150 }, loan, [draw, rest(350), pending])).toBeUndefined();
  expect(overCreditWarning({ ...draw, amount: 1200 }, loan, [draw, rest(450)])).toBe(
    'This draw ($1,200) exceeds available credit ($50) on "Loan".\n\nTotal facility: $500\nAlready drawn: $450\nThis draw: $1,200\nNew total: $1,650',
  );
});

it('counts a funded draw once in the printed ledger, with or without its entry', () => {
  const posted = { ...draw, journal_entry_id: 5 };
  const unposted = { ...draw, id: 11, draw_number: 2, amount: 30 };
  const lines = ledgerWithDraws({ journalEntries: [{ ...drawEntry(draw, loan), id: 5 }] }, [
    posted,
    unposted,
    { ...unposted, status: 'pending' },
  ]);
  expect(lines.map(line => [line.account, line.balance])).toEqual([
    ['Cash', 100],
    ['Loan Payable', 0],
    ['Bank', 30],
    ['Loan Payable', 0],
  ]);
  expect(glCashBalance(lines)).toBe(130);
});

it('takes the stored tax of the records that count', () => {
  const position = salesTaxPosition({
    arClaims: [
      { id: 1, status: 'approved', tax_amount: 130 },
      { id: 2, status: 'Draft ', tax_amount: 99 },
    ],
    holdbackReleases: [{ tax_amount: 13 }, { sub_id: 1, tax_amount: 99 }],
    creditNotes: [
      { kind: 'owner_credit', claim_id: 1, tax_amount: 3 },
      { kind: 'owner_credit', claim_id: 2, tax_amount: 99 },
      { kind: 'backcharge', tax_amount: 5 },
      { kind: 'vendor_credit', invoice_id: 9, tax_amount: 99 },
    ],
    apInvoices: [
      { status: 'paid', tax_amount: 40 },
      { status: 'approved', amount: 1000 },
      { id: 9, status: 'void', tax_amount: 99 },
    ],
  });
  expect(position).toEqual({ collected: 140, paid: 35, net: 105 });
});

it("finds an asset's posted depreciation by its id", () => {
  const journal = [1, 11, 1].map(id => ({ reference: `DEPR-2025-01-${id}`, description: 'Boom Lift', amount: 10 }));
  expect(postedDepreciation({ id: 1, name: 'Lift' }, journal)).toBe(20);
});

it("holds a division's cost against all its budget lines", () => {
  const concrete = { division_id: '03', division_name: 'Concrete' };
  const budget = [
    { ...concrete, original_budget: 510 },
    { division_id: '05', original_budget: 90 },
    { ...concrete, original_budget: 365 },
  ];
  const costs = [{ division_id: '03', amount: 800, status: 'approved' }];
  expect(actualCostByDivision(costs, budget)).toEqual([{ division: '03 — Concrete', budget: 875, actual: 800 }]);
});
