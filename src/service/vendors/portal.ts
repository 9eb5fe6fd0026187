import type { Handlers } from '../../contract/operation.ts';
import type { vendors } from '../../contract/vendors.ts';
import type { Row } from '../../schema/tables.ts';
import { rows } from '../core/database.ts';

type Scope = [column: 'project_id' | 'bid_tracker_id' | 'bid_package_id' | 'sub_portal_invite_id', id: number];
const where = (scope?: Scope) => (scope ? `where ${scope[0]} = ?` : '');
const ids = (scope?: Scope) => (scope ? [scope[1]] : []);

const invitations = (scope?: Scope) =>
  rows<Row<'sub_portal_invites'>>(`select * from sub_portal_invites ${where(scope)} order by created_at desc`, ...ids(scope));

const submissions = (scope?: Scope) =>
  rows<Row<'sub_submissions'>>(
    `select * from sub_submissions ${where(scope)} order by submitted_at desc limit ${scope ? 500 : 200}`,
    ...ids(scope),
  );

export const subcontractorPortal: Handlers<typeof vendors, 'getSubPortalInvites' | 'getSubSubmissions'> = {
  /** For a live project, for a bid or for one package of a bid; else all of them. */
  getSubPortalInvites(of) {
    if (typeof of !== 'object') return invitations(of ? ['project_id', of] : undefined);
    // A bid that is not saved yet has the id 0, and nobody was invited to it.
    if (of?.bidId != null) return invitations(['bid_tracker_id', of.bidId]);
    return invitations(of?.bidPackageId != null ? ['bid_package_id', of.bidPackageId] : undefined);
  },
  getSubSubmissions(of) {
    if (of?.sub_portal_invite_id) return submissions(['sub_portal_invite_id', of.sub_portal_invite_id]);
    return submissions(of?.project_id ? ['project_id', of.project_id] : undefined);
  },
};
