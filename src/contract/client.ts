import { records } from './operation.ts';

/** What the owner decides, approves and pays. */
export const client = {
  ...records('client_selections', {
    list: 'getClientSelections',
    save: 'saveClientSelection',
    remove: 'deleteClientSelection',
    by: 'project_id',
    order: 'category, item',
    all: { order: '-created_at' },
  }),
  ...records('client_co_approvals', {
    list: 'getClientCoApprovals',
    save: 'saveClientCoApproval',
    by: 'project_id',
    order: '-sent_at',
    all: { limit: 200 },
  }),
  ...records('client_payments', {
    list: 'getClientPayments',
    save: 'saveClientPayment',
    by: 'project_id',
    order: '-created_at',
    all: { limit: 200 },
  }),

  // No screen calls these.
  ...records('client_co_approvals', { remove: 'deleteClientCoApproval' }),
  ...records('client_payments', { remove: 'deleteClientPayment' }),
};
