/**
 * Older versions inserted a new proposal row on every save. Keep only the latest per number and estimate, plus any that was sent or
 * decided.
 */
export const dropProposalCopies = `
  delete from proposals
  where proposal_no <> '' and coalesce(status, 'Draft') = 'Draft' and sent_at is null and exists (
    select 1 from proposals later
    where later.id > proposals.id and later.proposal_no = proposals.proposal_no and later.estimate_id = proposals.estimate_id
  )`;
