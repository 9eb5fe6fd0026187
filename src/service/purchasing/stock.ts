import type { Handlers } from '../../contract/operation.ts';
import type { purchasing } from '../../contract/purchasing.ts';
import { strictNum } from '../../rules/values/values.ts';
import { inTransaction, rowById, run } from '../core/database.ts';
import { upsert } from '../core/writer.ts';

/** The effect of a movement on the quantity on hand; transfers and other types have none. */
const EFFECTS = new Map(Object.entries({ receipt: 1, adjust_in: 1, issue: -1, adjust_out: -1 }));

function moveStock(id: number | undefined, direction: 1 | -1): void {
  const movement = rowById('inventory_transactions', id);
  const effect = EFFECTS.get(movement?.type ?? '');
  if (!movement || !effect) return;
  // Rounded, or 0.3 less 0.1 and 0.2 would leave a remainder that is not zero.
  run(
    `update inventory_items set on_hand = round(coalesce(on_hand, 0) + ?, 6), updated_at = datetime('now') where id = ?`,
    direction * effect * strictNum(movement.qty),
    movement.item_id,
  );
}

export const stockMovements: Handlers<typeof purchasing, 'saveInventoryTransaction'> = {
  /** An edited movement first reverses its previous effect. */
  saveInventoryTransaction: movement =>
    inTransaction(() => {
      moveStock(movement.id, -1);
      const saved = upsert('inventory_transactions', movement, movement.id);
      moveStock(saved.id, 1);
      return saved;
    }),
};
