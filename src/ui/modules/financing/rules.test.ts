import { expect, it } from 'vitest';
import {
  actualCostByDivision,
  drawEntry,
  drawsWithoutEntry,
  glCashBalance,
  ledgerWithDraws,
  overCreditWarning,
  postedDepreciation,
  salesTaxPosition,
} from './rules.ts';

const loan = { id: 1, source_name: 'Loan', total_facility: 500 };
const other = { id: 2, source_name: 'Loan B' };
const draw = { id: 10, financing_source_id: 1, draw_number: 1, draw_date: '2025-03-01', amount: 100, status: 'funded' };

it('warns of a draw beyond the credit left by the other approved draws', () => {
  const rest = (amount: number) => ({ ...draw, id: 11, amount, status: 'Approved' });
  const pending = { ...draw, id: 12, amount: 9000, status: 'pending' };
  expect(overCreditWarning({ ...draw, amount: 150 }, loan, [draw, rest(350), pending])).toBeUndefined();
  expect(overCreditWarning({ ...draw, amount: 1200 }, loan, [draw, rest(450)])).toBe(
    'This draw ($1,200) exceeds available credit ($50) on "Loan".\n\nTotal facility: $500\nAlready drawn: $450\nThis draw: $1,200\nNew total: $1,650',
  );
});

it('distinguishes draws of the same number from different sources', () => {
  const has = (source: typeof other, description?: string) =>
    drawsWithoutEntry([draw], [loan, other], [drawEntry({ ...draw, description }, source)]).length === 0;
  expect([has(loan), has(loan, 'Framing'), has(other)]).toEqual([true, true, false]);
});

it('counts an entry for one draw only, first for the one that it was posted for', () => {
  const [second, unnumbered] = [
    { ...draw, id: 11, amount: 25 },
    { ...draw, id: 1, draw_number: null, amount: 12 },
  ];
  const without = (...entries: (typeof draw | typeof unnumbered)[]) =>
    drawsWithoutEntry(
      [unnumbered, draw, second],
      [loan],
      entries.map(drawn => drawEntry(drawn, loan)),
    );
  expect(without(draw)).toEqual([unnumbered, second]);
  expect(without(second, unnumbered)).toEqual([draw]);
  expect(without({ ...draw, amount: 90 }, unnumbered, second)).toEqual([]);
});

it('finds the entry of a draw that was numbered later, and leaves it to that draw', () => {
  const numbered = { ...draw, id: 6, draw_number: 5 };
  const next = { ...draw, id: 7, draw_number: 6, amount: 25 };
  const entry = drawEntry({ ...numbered, draw_number: null }, loan);
  expect(drawsWithoutEntry([next, numbered], [loan], [entry])).toEqual([next]);
});

it("finds a draw's entry after its source was renamed", () => {
  const has = (amount: number) =>
    drawsWithoutEntry([draw], [{ ...loan, source_name: 'Mortgage' }], [drawEntry({ ...draw, amount }, loan)]).length === 0;
  expect([has(100), has(70)]).toEqual([true, false]);
});

it('counts a funded draw once in the printed ledger, with or without its entry', () => {
  const unposted = { ...draw, id: 11, draw_number: 2, amount: 30 };
  const lines = ledgerWithDraws({ journalEntries: [drawEntry(draw, loan)] }, [draw, unposted, { ...unposted, status: 'pending' }], [loan]);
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
