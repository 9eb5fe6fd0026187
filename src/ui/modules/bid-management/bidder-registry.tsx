import { COMPANY_TRADES } from '../../../data/trades.ts';
import { api } from '../../api.ts';
import { choice, mergeCustomOptions, pick, register, text } from '../../kit/index.ts';
import { BIDDER_STATUSES } from './choices.ts';

export const BidderRegistry = register(
  { list: api.getBidderRegistry, save: api.saveBidder, remove: api.deleteBidder },
  {
    title: 'Bidder Registry',
    parent: null,
    fields: [
      text('company_name', 'Company Name', { short: 'Company', required: 'Company name required', wide: true }),
      text('contact_name', 'Contact Person', { short: 'Contact' }),
      pick(
        'trades',
        'Trade',
        ({ rows }) =>
          mergeCustomOptions(
            COMPANY_TRADES,
            rows.flatMap(bidder => bidder.trades?.split(',')),
          ),
        { placeholder: 'Type or pick a trade…' },
      ),
      text('phone', 'Phone', { type: 'tel' }),
      text('email', 'Email', { type: 'email' }),
      choice('status', 'Status', BIDDER_STATUSES),
      text('notes', 'Notes', { rows: 2 }),
    ],
    blank: { trades: 'Cladding', status: 'Approved' },
    columns: ['company_name', 'contact_name', 'phone', 'email', 'trades', 'status', 'notes'],
    search: ['company_name', 'contact_name', 'trades'],
    texts: {
      add: 'Add Bidder',
      edit: 'Edit Bidder',
      removeButton: 'Remove',
      search: 'Search bidders…',
      added: 'Saved',
      updated: 'Saved',
      notSaved: 'Save failed',
      deleted: 'Removed',
      notDeleted: 'Delete failed',
      notLoaded: 'Failed to load bidder registry',
      empty: 'No bidders yet.',
      remove: {
        title: 'Remove this bidder?',
        message: 'The bidder will be removed from your registry. Their bid history is preserved.',
        confirmLabel: 'Remove',
        danger: true,
      },
    },
  },
);
