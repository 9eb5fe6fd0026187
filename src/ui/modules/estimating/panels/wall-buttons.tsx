import { FileUp } from 'lucide-react';
import { memo, useState } from 'react';
import type { Trade } from '../../../../rules/estimating/tree.ts';
import { ActionButton, useMayWrite } from '../../../kit/index.ts';
import { InsertPTypeDialog } from './insert-ptype.tsx';
import { type TakeoffChoices, TakeoffCsvImportDialog } from './takeoff-import.tsx';

/** The two ways in which a drywall scope gets measured walls. */
export const WallButtons = memo(({ trade }: { trade: Trade }) => {
  const [dialog, setDialog] = useState<'ptype' | 'takeoff'>();
  const [choices, setChoices] = useState<TakeoffChoices>({});
  const close = () => setDialog(undefined);
  if (!useMayWrite()) return null;
  return (
    <>
      <ActionButton
        label="+ P-Type"
        hint="Insert a saved P-type (P1, P2, …) with one click. Asks for L and H, builds the full component breakdown automatically."
        run={() => setDialog('ptype')}
      />
      <ActionButton
        label="Import CSV"
        hint="Drops one assembly per row of a takeoff CSV into this trade, with full component breakdowns."
        icon={<FileUp />}
        run={() => setDialog('takeoff')}
      />
      {dialog === 'ptype' && <InsertPTypeDialog trade={trade} onClose={close} />}
      {dialog === 'takeoff' && <TakeoffCsvImportDialog trade={trade} choices={choices} onChange={setChoices} onClose={close} />}
    </>
  );
});
