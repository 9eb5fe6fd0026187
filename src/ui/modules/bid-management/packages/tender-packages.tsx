import { Plus, UserPlus } from 'lucide-react';
import type { Id } from '../../../../contract/operation.ts';
import { plainDate } from '../../../../rules/values/dates.ts';
import { api } from '../../../api.ts';
import { ActionButton, Card, choice, date, EmptyState, Heading, money, register, showDialog, text } from '../../../kit/index.ts';
import { useActiveBid } from '../active-bid.tsx';
import { bidMoney, PACKAGE_STATUSES } from '../choices.ts';
import { InviteBiddersDialog } from './invite-dialog.tsx';

/** The service deletes the package's own row only. */
async function deleteWithInvitations(id: Id) {
  const deleted = await api.deleteBidPackage(id);
  if (!deleted.success) return deleted;
  const invitations = await api.getSubPortalInvites({ bidPackageId: id });
  if (!invitations.success) return invitations;
  const answers = await Promise.all(invitations.data.map(invitation => api.deleteSubPortalInvite(invitation.id)));
  return answers.find(answer => !answer.success) ?? deleted;
}

const Packages = register(
  { list: api.getBidPackages, save: api.saveBidPackage, remove: deleteWithInvitations },
  {
    title: 'Tender Packages',
    parent: 'bid_tracker_id',
    fields: [
      text('scope', 'Scope', {
        required: true,
        wide: true,
        check: ({ scope, description }) => !scope?.trim() && !description?.trim() && 'Scope or description required',
      }),
      text('description', 'Description', { wide: true }),
      choice('status', 'Status', PACKAGE_STATUSES),
      date('due_date', 'Due Date'),
      money('estimated_value', 'Estimated Value ($)', { short: 'Est. Value' }),
      text('notes', 'Notes', { rows: 2 }),
    ],
    blank: { status: 'Draft' },
    columns: ['scope', 'description', 'status', { key: 'due_date', as: plainDate }, { key: 'estimated_value', as: bidMoney }, 'notes'],
    actions: [
      {
        label: 'Invite bidders from the Registry',
        icon: <UserPlus />,
        run: pkg => showDialog(close => <InviteBiddersDialog pkg={pkg} onClose={close} />),
      },
    ],
    texts: {
      add: 'New Package',
      edit: 'Edit Package',
      added: 'Saved',
      updated: 'Saved',
      notSaved: 'Save failed',
      notDeleted: 'Delete failed',
      notLoaded: 'Failed to load packages',
      empty: 'No packages yet.',
      remove: { title: 'Delete this tender package?', message: 'The package and its bidder list will be removed.', danger: true },
    },
  },
);

export function TenderPackages() {
  const { bid } = useActiveBid();
  if (bid) return <Packages parent={bid.id} />;
  return (
    <Card>
      <Heading>
        <ActionButton tone="main" icon={<Plus />} label="New Package" disabled run={() => {}} />
      </Heading>
      <EmptyState title="Select a bid above to view its packages." />
    </Card>
  );
}
