/**
 * Older versions stored a proposal anew with every save; now a number and an estimate have one row. The last one stays.
 * What has been sent or decided is no mere copy.
 */
export const dropProposalCopies = `
  delete from proposals
  where proposal_no <> '' and coalesce(status, 'Draft') = 'Draft' and sent_at is null and exists (
    select 1 from proposals later
    where later.id > proposals.id and later.proposal_no = proposals.proposal_no and later.estimate_id = proposals.estimate_id
  )`;
