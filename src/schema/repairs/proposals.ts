/**
 * Older versions stored a proposal anew with every save. Of the copies, told by number and origin, the last one stays.
 * Proposals without a number are no copies of each other, and what went out to a client is kept as proof.
 */
export const dropProposalCopies = `
  delete from proposals
  where coalesce(proposal_no, '') <> '' and coalesce(sent_at, '') = '' and exists (
    select 1 from proposals later
    where later.id > proposals.id and later.proposal_no = proposals.proposal_no
      and later.estimate_id is proposals.estimate_id and later.project_id is proposals.project_id and later.bid_id is proposals.bid_id
  )`;
