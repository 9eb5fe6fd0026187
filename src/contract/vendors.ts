import type { Row } from '../schema/tables.ts';
import { type Id, type Page, read, records, type Saved, write } from './operation.ts';

type Invitations = Id | { bidId?: Id; bidPackageId?: Id };

interface DiversitySpend {
  total: number;
  byClass: { classification: string; amount: number; pct: number; vendor_count: number }[];
}
interface IndigenousSpend {
  total: number;
  indigSpend: number;
  pct: number;
  indigenousVendorCount: number;
}

export const vendors = {
  /** `sin` is stored encrypted; windows receive a mask. */
  getVendors: read<(page?: Page) => Row<'vendors'>[]>(),
  saveVendor: write<(vendor: Saved<'vendors'>) => { id: Id }>(),
  importVendorsBatch: write<(vendors: Saved<'vendors'>[]) => { inserted: number; skipped: number }>(),
  deleteVendor: write<(id: Id) => { id: Id }>(),

  getSubcontractors: read<(project: Id) => (Row<'subcontractors'> & { vendor_name: string | null; cor_certified: number | null })[]>(),
  ...records('subcontractors', { save: 'saveSubcontractor', remove: 'deleteSubcontractor' }),
  ...records('sub_prequalifications', {
    list: 'getSubPrequalifications',
    save: 'saveSubPrequalification',
    remove: 'deleteSubPrequalification',
    by: 'project_id',
    order: 'company_name',
  }),
  getSubPortalInvites: read<(of?: Invitations) => Row<'sub_portal_invites'>[]>(),
  ...records('sub_portal_invites', { remove: 'deleteSubPortalInvite' }),

  // No screen calls these.
  ...records('sub_prequalifications', { list: 'getAllSubPrequalifications', order: 'company_name' }),
  ...records('sub_onboarding', {
    list: 'getSubOnboarding',
    save: 'saveSubOnboarding',
    remove: 'deleteSubOnboarding',
    order: 'company_name',
  }),
  ...records('sub_portal_invites', { save: 'saveSubPortalInvite' }),
  getSubSubmissions: read<(of?: { project_id?: Id; sub_portal_invite_id?: Id }) => Row<'sub_submissions'>[]>(),
  ...records('sub_submissions', { save: 'saveSubSubmission', remove: 'deleteSubSubmission' }),
  ...records('indigenous_vendors', {
    list: 'getIndigenousVendors',
    save: 'saveIndigenousVendor',
    remove: 'deleteIndigenousVendor',
    order: 'vendor_name',
  }),
  indigenousSpendReport: read<(of?: { project_id?: Id }) => IndigenousSpend>(),
  getVendorDiversity: read<() => (Row<'vendor_diversity'> & { vendor_name_live: string | null })[]>(),
  ...records('vendor_diversity', { save: 'saveVendorDiversity', remove: 'deleteVendorDiversity' }),
  diversitySpendReport: read<(of?: { project_id?: Id }) => DiversitySpend>(),
};
