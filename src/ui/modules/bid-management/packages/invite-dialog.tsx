import { useState } from 'react';
import type { Id } from '../../../../contract/operation.ts';
import { plural } from '../../../../rules/values/text.ts';
import { searchable, toggled } from '../../../../rules/values/values.ts';
import type { Row } from '../../../../schema/tables.ts';
import { api } from '../../../api.ts';
import { act, FormField, Input, Modal, ReadFailure, toast, useBusy, useRead } from '../../../kit/index.ts';
import { PickList } from '../pick-list.tsx';

/** Records an invitation for each picked firm of the registry. It sends no mail. */
export function InviteBiddersDialog({ pkg, onClose }: { pkg: Row<'bid_packages'>; onClose: () => void }) {
  const { data: registry = [], error } = useRead(api.getBidderRegistry);
  const [filter, setFilter] = useState(pkg.scope?.toLowerCase() ?? '');
  const [picked, setPicked] = useState<Id[]>([]);
  const shown = filter.trim() ? registry.filter(firm => searchable(firm.trades).includes(searchable(filter))) : registry;

  const [invite, inviting] = useBusy(async () => {
    if (picked.length === 0) return toast.error('Pick at least one bidder');
    const outcome = await act(() => api.wiring.invitePackageBidders(pkg.id, picked), {
      done: ({ invited, skipped }) => `Invited ${invited}${skipped > 0 ? ` (${skipped} duplicates skipped)` : ''}`,
      failed: 'Invite failed',
    });
    if (outcome.ok) onClose();
  });

  return (
    <Modal
      title={`Invite Bidders to "${pkg.scope || 'package'}"`}
      onClose={onClose}
      onConfirm={invite}
      confirmLabel={picked.length > 0 ? `Send ${plural(picked.length, 'Invite')}` : 'Send Invites'}
      confirmDisabled={inviting}
      busyLabel="Inviting…"
    >
      <div className="bid-management stack">
        <FormField label="Filter by trade (matches against bidder's listed trades)">
          <Input placeholder="e.g. concrete" value={filter} onChange={event => setFilter(event.target.value)} />
        </FormField>
        <ReadFailure error={error} text="Could not load bidder registry" />
        <PickList
          firms={shown}
          contactLabel="Contact"
          lastColumn={{ key: 'trades', label: 'Trades' }}
          isPicked={firm => picked.includes(firm.id)}
          onToggle={firm => setPicked(toggled(picked, firm.id))}
          empty="No bidders match. Add them in Bidder Registry."
        />
        <p className="quiet">
          Selected: {picked.length} of {shown.length} shown
        </p>
        <p className="quiet">
          This records the invitations and sends no email. Mail the documents with "Send to Bidders" in the Document Builder.
        </p>
      </div>
    </Modal>
  );
}
