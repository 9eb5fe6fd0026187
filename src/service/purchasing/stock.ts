import type { Handlers } from '../../contract/operation.ts';
import type { purchasing } from '../../contract/purchasing.ts';
import { strictNum } from '../../rules/values.ts';
import type { Row } from '../../schema/tables.ts';
import { inTransaction, row, run } from '../database.ts';
import { upsert } from '../writer.ts';

type Movement = Row<'inventory_transactions'>;

/** What a movement does to the quantity on hand; a transfer and every other type leave it. */
const EFFECTS: Record<string, number> = { receipt: 1, adjust_in: 1, issue: -1, adjust_out: -1 };

const stored = (id: number) => row<Movement>('select * from inventory_transactions where id = ?', id);

function moveStock(movement: Movement | undefined, direction: 1 | -1): void {
  const effect = EFFECTS[movement?.type ?? ''];
  if (!movement || !effect) return;
  run(
    `update inventory_items set on_hand = coalesce(on_hand, 0) + ?, updated_at = datetime('now') where id = ?`,
    direction * effect * strictNum(movement.qty),
    movement.item_id,
  );
}

export const stockMovements: Handlers<typeof purchasing, 'saveInventoryTransaction'> = {
  /** A corrected movement first takes back what it did before. */
  saveInventoryTransaction: movement =>
    inTransaction(() => {
      if (movement.id) moveStock(stored(movement.id), -1);
      const saved = upsert('inventory_transactions', movement, movement.id);
      moveStock(stored(saved.id), 1);
      return saved;
    }),
};
