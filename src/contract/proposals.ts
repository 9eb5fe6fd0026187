import type { Row } from '../schema/tables.ts';
import { type Id, read, records, type Saved, write } from './operation.ts';

export type ProposalHead = Omit<Row<'proposals'>, 'html' | 'meta_json'> & {
  project_name: string | null;
  project_code: string | null;
  /** Its taxes are those of the offer. None for the offer of a bid, which goes by the company's. */
  province: string | null;
};

export const proposals = {
  getProposals: read<(project?: Id | null) => ProposalHead[]>(),
  getProposal: read<(id: Id) => Row<'proposals'> | undefined>(),
  saveProposal: write<(proposal: Saved<'proposals'>) => { id: Id }>(),
  ...records('proposals', { remove: 'deleteProposal' }),

  listProposalTemplates: read<(scope?: string) => Row<'proposal_templates'>[]>({ channel: 'proposal-templates:list' }),
  saveProposalTemplate: write<(template: Saved<'proposal_templates'>) => { id: Id; updated?: true; inserted?: true }>({
    channel: 'proposal-templates:save',
  }),
  ...records('proposal_templates', { remove: 'deleteProposalTemplate', channels: { remove: 'proposal-templates:delete' } }),

  // No screen calls these.
  setDefaultProposalTemplate: write<(template: { scope: string; id: Id }) => { ok: true }>({
    channel: 'proposal-templates:set-default',
  }),
};
