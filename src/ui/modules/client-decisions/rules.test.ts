import { expect, it } from 'vitest';
import { bridgeToChangeOrder, type ChangeOrder, type Selection } from './rules.ts';

const tile = { id: 4, project_id: 1, item: ' Tile ', status: 'approved', allowance: 1500, selected_cost: 2200 };
const approved = { id: 9, source: 'selection:4', co_value: 700, status: 'Approved' };
const bridge = (changes: Partial<Selection>, changeOrders: Partial<ChangeOrder>[] = [], repriced = true) =>
  bridgeToChangeOrder({ ...tile, ...changes }, changeOrders, '2026-04-09', repriced);

it('only an approved selection that differs from its allowance makes a change order', () => {
  expect(bridge({}).changeOrder).toMatchObject({
    type: 'Addition',
    co_value: 700,
    status: 'Pending',
    description: 'Client selection: Tile',
  });
  expect(bridge({ selected_cost: 1249.9 }).changeOrder).toMatchObject({ type: 'Deduct', co_value: -250.1 });
  expect(bridge({ status: 'pending' }).changeOrder).toBeUndefined();
  expect(bridge({ selected_cost: 1500 }).changeOrder).toBeUndefined();
});

it('a new change order takes the next number, and a stored one keeps its own', () => {
  const orders = [
    { id: 2, co_number: 'CO-7' },
    { id: 3, co_number: null },
  ];
  expect(bridge({}, orders).changeOrder).toMatchObject({ co_number: '8' });
  expect(bridge({ selected_cost: 2300 }, [...orders, approved]).changeOrder).not.toHaveProperty('co_number');
});

it('a change order is found by its source when the link is missing, and left alone while its value holds', () => {
  expect(bridge({}, [approved])).toEqual({ linkedId: 9 });
  expect(bridge({ selected_cost: 1250 }, [{ ...approved, type: 'Deduction', co_value: 250 }])).toEqual({ linkedId: 9 });
  expect(bridge({ selected_cost: 2300 }, [{ ...approved, scope: 'Tiling' }]).changeOrder).toMatchObject({
    id: 9,
    co_value: 800,
    status: 'Pending',
    scope: 'Tiling',
  });
});

it('a save that leaves the price alone makes a missing change order, but writes none that was changed or deleted', () => {
  expect(bridge({}, [], false).changeOrder).toMatchObject({ co_value: 700 });
  expect(bridge({}, [{ ...approved, co_value: 805 }], false)).toEqual({ linkedId: 9 });
  expect(bridge({ selection_co_id: 9 }, [], false).changeOrder).toBeUndefined();
});

it('an impact that falls to 0 takes the value off the change order', () => {
  expect(bridge({ selected_cost: 1500, selection_co_id: 9 }, [approved]).changeOrder).toEqual({ id: 9, project_id: 1, co_value: 0 });
});

it('a change order that was deleted is made anew for a new price', () => {
  expect(bridge({ selection_co_id: 9 }).changeOrder).toMatchObject({ id: undefined, co_value: 700 });
});
