/*
 * Drives purchasing through the operations of a running service and reads the tables with SQL to
 * see what was stored. Each test gets its own service with project 1. Starting rows go in directly
 * through `insertRow`, while the behaviour under test goes through `service.api`: from procurement
 * item to order, receipts and vendor bill, and from stock movements to the quantity on hand.
 */
import { afterEach, beforeEach, describe, expect, it } from 'vitest';
import { addDaysIso, todayIso } from '../../src/rules/values/dates.ts';
import { row, rows, run, value } from '../../src/service/core/database.ts';
import { insertRow } from '../../src/service/core/writer.ts';
import { setSetting } from '../../src/service/settings/store.ts';
import { data } from '../support/answer.ts';
import { startService, type TestService } from '../support/service.ts';

let service: TestService;
beforeEach(async () => {
  service = await startService();
  insertRow('projects', { id: 1, name: 'Tower' });
});
afterEach(() => service.close());

const bills = () => rows('select invoice_number, vendor_name, total, po_id from invoices order by id');

it('an item whose price and quantity are corrected on two computers is worth their product', async () => {
  const { id } = await data(service.api.saveProcurementItem({ project_id: 1, item: 'Rebar', quantity: 40, unit_price: 12.5 }));
  // Each save carries a single field, so the total has to come from the stored values too: 40 ×
  // 12.5 = 500, then 40 × 13 = 520, then 50 × 13 = 650.
  for (const changes of [{ unit_price: 13 }, { quantity: 50 }, { notes: 'Called' }])
    await data(service.api.saveProcurementItem({ id, ...changes }));
  expect(value('select total from procurement_items')).toBe(650);
});

describe('purchase orders', () => {
  it('of the service follow the last one of their own kind and never repeat a number', async () => {
    const item = () => insertRow('procurement_items', { project_id: 1, item: 'Rebar', quantity: 40, unit_price: 12.5 }).id;
    // PO-008 is inserted after PO-009, so counting on from the newest row would give PO-009 again.
    // PO-2026-050 has another pattern and must not lead the plain series.
    for (const po_number of ['PO-009', 'PO-008', 'PO-2026-050']) insertRow('purchase_orders', { project_id: 1, po_number });
    // Another project's PO-500 does not count either. As the fourth order, it also makes 5 the id
    // of the first promoted one.
    insertRow('purchase_orders', { project_id: 2, po_number: 'PO-500' });
    const first = item();
    expect(await data(service.api.wiring.procurementToPO(first))).toMatchObject({ po_number: 'PO-010', expected_amount: 500 });
    expect(await data(service.api.wiring.procurementToPO(item()))).toMatchObject({ po_number: 'PO-011' });
    expect(await service.api.wiring.procurementToPO(first)).toEqual({
      success: false,
      error: 'procurement_item already promoted to PO #5',
    });
    expect(row('select description, status from purchase_orders where id = 5')).toEqual({ description: 'Rebar (40 EA)', status: 'draft' });
    expect(row('select status, po_id, po_number from procurement_items')).toEqual({ status: 'Ordered', po_id: 5, po_number: 'PO-010' });
  });

  it('from the procurement log are complete when the price that they have now has arrived', async () => {
    const { wiring, savePurchaseOrder } = service.api;
    const { id: item } = insertRow('procurement_items', { project_id: 1, item: 'Rebar', quantity: 1, unit_price: 100 });
    const { po_id: id } = await data(wiring.procurementToPO(item));
    // The order starts at 1 × 100. Once it is raised to 150, a receipt of 100 is only a part:
    // completeness follows the order's present amount, not the item's price.
    await data(savePurchaseOrder({ id, amount: 150 }));
    await data(wiring.receivePO(id, { amount: 100 }));
    expect(value('select status from purchase_orders')).toBe('partial');
    await data(wiring.receivePO(id, { amount: 50 }));
    expect(await data(wiring.apFromPO(id))).toMatchObject({ variance: 0 });
  });

  it('draft their bill on the save that first marks them as received', async () => {
    const vendor_id = insertRow('vendors', { name: 'Acme' }).id;
    const order = { project_id: 1, po_number: ' 7 ', vendor_id, amount: 100, tax_amount: 13, status: 'issued' };
    const { id } = await data(service.api.savePurchaseOrder(order));
    expect(await data(service.api.savePurchaseOrder({ id, status: 'Received' }))).toEqual({ id, apDrafted: true });
    // The status is compared without regard to case, so this is no new arrival: no second bill,
    // and no `apDrafted` in the answer.
    expect(await data(service.api.savePurchaseOrder({ id, status: 'received' }))).toEqual({ id });
    expect(bills()).toEqual([{ invoice_number: 'PO-7-DRAFT', vendor_name: 'Acme', total: 113, po_id: id }]);

    // Closed books hold back the bill but not the order. The save still succeeds, and only the
    // absence of `apDrafted` tells that nothing was drafted.
    setSetting('books_locked_through', '2999-12-31');
    const other = await data(service.api.savePurchaseOrder({ ...order, po_number: '8', status: 'received' }));
    expect(other).toEqual({ id: expect.any(Number) });
    expect(value('select status from purchase_orders where id = ?', other.id)).toBe('received');
    expect(bills()).toHaveLength(1);
  });

  it('draft their own bill under a number that a deleted order has left', async () => {
    const order = { project_id: 1, po_number: 'PO-2026-001', status: 'received' };
    // The bill outlives its deleted order. If the next order were matched to bills by number
    // alone, the 1000 of Acme would pass for its bill and the 8000 would go undrafted.
    const deleted = await data(service.api.savePurchaseOrder({ ...order, vendor_name: 'Acme', amount: 1000 }));
    await data(service.api.deletePurchaseOrder(deleted.id));
    expect(await data(service.api.savePurchaseOrder({ ...order, vendor_name: 'Maple', amount: 8000 }))).toMatchObject({ apDrafted: true });
    expect(bills()).toMatchObject([
      { vendor_name: 'Acme', total: 1000 },
      { vendor_name: 'Maple', total: 8000 },
    ]);
  });

  it('get no bill beside those that were typed for them', async () => {
    const { api } = service;
    const vendor_id = insertRow('vendors', { name: 'Acme' }).id;
    const project_id = insertRow('projects', { name: 'Kelowna', province: 'BC' }).id;
    // Of the 12% tax, 5% comes back and 7% is cost, and a typed bill carries the 7% inside
    // `amount`. An order of 500 has tax of 60; a bill for all of it would have amount 535 and tax
    // 25.
    const order = (amount: number, description: string) =>
      insertRow('purchase_orders', {
        project_id,
        po_number: `PO-${description}`,
        vendor_id,
        description,
        amount,
        tax_amount: amount * 0.12,
      }).id;
    const type = (invoice_number: string, net: number, description: string) =>
      data(api.saveInvoice({ project_id, vendor_id, invoice_number, amount: net * 1.07, tax_amount: net * 0.05, description }));
    const receive = (id: number) => data(api.savePurchaseOrder({ id, status: 'received' }));
    const [first, second, half] = [order(10_000, 'Concrete supply'), order(10_000, 'Concrete supply, level 2'), order(500, 'Rebar')];
    // Together they make 9999.99 before tax, a cent short of 10,000, which still counts as full
    // cover. They repeat the second order's description, yet go to the order that is received
    // first.
    for (const number of ['A-1', 'A-2', 'A-3']) await type(number, 3333.33, 'Concrete supply, level 2');
    await type('B-1', 250, 'Rebar');

    expect(await receive(first)).toEqual({ id: first });
    expect(await api.wiring.apFromPO(first)).toMatchObject({ error: expect.stringContaining('already has AP invoice A-1') });
    // The three bills cover one of the two orders.
    expect(await receive(second)).toEqual({ id: second, apDrafted: true });
    expect(await receive(half)).toEqual({ id: half, apDrafted: true, billedBefore: 250 });
    const cover = 'Other bills of this vendor already cover $250.00 of this order, before tax';
    const notes = () => value('select notes from invoices where po_id = ? order by id desc', half);
    expect(notes()).toBe(cover);
    // A void bill no longer counts as the order's own, so `apFromPO` can draft another, and
    // `notes` then reads that one as the newest.
    run("update invoices set status = 'void' where po_id = ?", half);
    const { invoice_id: id } = await data(api.wiring.apFromPO(half));
    expect(notes()).toBe(`Auto-drafted from PO PO-Rebar. ${cover}`);

    // Corrected to the other half, it completes the order: the typed bill is none of the next.
    await data(api.saveInvoice({ id, amount: 250 * 1.07, tax_amount: 12.5, total: 280 }));
    // The corrected draft of 250 and the typed B-1 of 250 make up the earlier order of 500. B-1 is
    // used up, so this order is billed without `billedBefore`.
    const next = order(250, 'Rebar');
    expect(await receive(next)).toEqual({ id: next, apDrafted: true });
  });

  it('bill the tax that does not come back as cost', async () => {
    const { id: project_id } = insertRow('projects', { name: 'Kelowna', province: 'BC' });
    // Of the 120, 50 comes back and 70 does not, so the cost is 1000 + 70 = 1070 and the total
    // stays 1120.
    await data(service.api.savePurchaseOrder({ project_id, amount: 1000, tax_amount: 120, status: 'received' }));
    expect(row('select amount, tax_amount, total from invoices')).toEqual({ amount: 1070, tax_amount: 50, total: 1120 });
  });

  it('pass their tax on to a bill drafted from receipts, in proportion to what arrived', async () => {
    const { id: project_id } = insertRow('projects', { name: 'Kelowna', province: 'BC' });
    // What arrived is 1.1 times the order, and both parts of the tax grow with it: 70 to 77 and 50
    // to 55, hence 1100 + 77 = 1177.
    const { id } = insertRow('purchase_orders', { project_id, amount: 1000, tax_amount: 120, received_amount: 1100 });
    expect(await data(service.api.wiring.apFromPO(id))).toMatchObject({ variance: 100 });
    expect(row('select amount, tax_amount, total, due_date from invoices')).toEqual({
      amount: 1177,
      tax_amount: 55,
      total: 1232,
      due_date: addDaysIso(todayIso(), 30),
    });
  });

  it('are received by value and billed once, with what differs from the order', async () => {
    const { id } = insertRow('purchase_orders', { project_id: 1, po_number: 'PO-001', amount: 1000, status: 'issued' });
    const { wiring } = service.api;
    const status = () => value('select status from purchase_orders');
    expect(await wiring.receivePO(id, { qty: 5 })).toEqual({ success: false, error: 'Enter the value received' });
    // The sums are 600, 999.99 and 1000: a single cent short still leaves the order partial.
    for (const [amount, then] of [
      [600, 'partial'],
      [399.99, 'partial'],
      [0.01, 'received'],
    ] as const) {
      await data(wiring.receivePO(id, { amount }));
      expect(status()).toBe(then);
    }
    // Without an `amount`, the value is 5 × 10 = 50. It goes beyond the full order and returns as
    // the variance and in the total of 1050.
    await data(wiring.receivePO(id, { qty: 5, unit_price: 10 }));
    expect(await data(wiring.listGoodsReceipts(id))).toHaveLength(4);

    setSetting('books_locked_through', '2999-12-31');
    expect(await wiring.apFromPO(id)).toMatchObject({ success: false, error: expect.stringContaining('Books are closed') });
    setSetting('books_locked_through', '');
    expect(await data(wiring.apFromPO(id))).toMatchObject({ po_id: id, variance: 50 });
    expect(await wiring.apFromPO(id)).toEqual({
      success: false,
      error: 'PO PO-001 already has AP invoice INV-PO-001 — open it in Accounts Payable instead',
    });
    // The order screen drafts no second one either.
    run("update purchase_orders set status = 'partial'");
    // Set back to partial, the order becomes received anew with this save, so only the bill it
    // already has keeps a second from being drafted.
    await data(service.api.savePurchaseOrder({ id, status: 'received' }));
    expect(bills()).toEqual([{ invoice_number: 'INV-PO-001', vendor_name: '', total: 1050, po_id: id }]);
  });

  it('name their vendor as it is called now', async () => {
    const vendor_id = insertRow('vendors', { name: 'New name' }).id;
    // No vendor has id 99, so the name stored on the order is all there is to show.
    insertRow('purchase_orders', { project_id: 1, po_number: 'PO-9', vendor_id: 99, vendor_name: 'Gone' });
    insertRow('purchase_orders', { project_id: 1, po_number: 'PO-010', vendor_id, vendor_name: 'Old name' });
    expect((await data(service.api.getPurchaseOrders(1))).map(order => order.vendor_name)).toEqual(['New name', 'Gone']);
  });
});

describe('stock', () => {
  const onHand = () => rows<{ on_hand: number }>('select on_hand from inventory_items order by id').map(item => item.on_hand);
  const save = (movement: object) => data(service.api.saveInventoryTransaction(movement));

  it('moves with every movement, and a corrected one moves it only by the difference', async () => {
    const [bolts, nuts] = [
      insertRow('inventory_items', { name: 'Bolts', on_hand: 10 }).id,
      insertRow('inventory_items', { name: 'Nuts' }).id,
    ];
    const { id } = await save({ item_id: bolts, type: 'receipt', qty: 5 });
    // A transfer leaves the quantity alone. With 10 + 5 - 20 the bolts go to -5, so stock may fall
    // below zero.
    await save({ item_id: bolts, type: 'transfer', qty: 99 });
    await save({ item_id: bolts, type: 'issue', qty: 20 });
    expect(onHand()).toEqual([-5, 0]);
    await save({ id, notes: 'counted again' });
    expect(onHand()).toEqual([-5, 0]);
    // Adds only 8 - 5 = 3; adding all 8 would count the first 5 twice.
    await save({ id, qty: 8 });
    expect(onHand()).toEqual([-2, 0]);
    // The 8 is taken back from the bolts, -2 - 8 = -10, and applied to the nuts with the sign of
    // the new type, 0 - 8 = -8.
    await save({ id, item_id: nuts, type: 'adjust_out' });
    expect(onHand()).toEqual([-10, -8]);
    expect((await service.api.saveInventoryTransaction({ id: 999, qty: 1 })).success).toBe(false);
  });

  it('comes out even with fractions', async () => {
    const { id } = insertRow('inventory_items', { name: 'Sand', on_hand: 0.3 });
    // In binary floating point 0.3 - 0.1 - 0.2 leaves about -2.8e-17, so plain subtraction would
    // not end at 0.
    for (const qty of [0.1, 0.2]) await save({ item_id: id, type: 'issue', qty });
    expect(onHand()).toEqual([0]);
  });

  it('loses the movements of a deleted item with it', async () => {
    const { id } = insertRow('inventory_items', { name: 'Bolts' });
    const other = insertRow('inventory_items', { name: 'Nuts' }).id;
    for (const item_id of [id, id, other]) await save({ item_id, type: 'receipt', qty: 1 });
    await data(service.api.deleteInventoryItem(id));
    expect(await data(service.api.getInventoryTransactions())).toMatchObject([{ item_id: other }]);
  });
});
