import { companyAddressLine } from '../../../rules/values/company-address.ts';
import type { Settings } from '../../kit/data/app-context.ts';
import { logoOf, signatureOf } from '../../kit/print/page.ts';

export type Company = ReturnType<typeof companyOf>;

/** The letterhead and signer of proposals and contracts. Missing settings are empty strings. */
export function companyOf(settings: Settings) {
  const first = (...keys: string[]) => keys.map(key => settings[key]?.trim()).find(Boolean) ?? '';
  return {
    name: first('company_name'),
    address: companyAddressLine(settings) || first('address'),
    phone: first('company_phone', 'phone'),
    email: first('company_email', 'email'),
    currency: first('currency'),
    gstNumber: first('gst_number'),
    wsibNumber: first('wsib_number'),
    logoUrl: logoOf(settings) ?? '',
    signatureUrl: signatureOf(settings) ?? '',
    contactName: first('contact_name'),
    contactTitle: first('contact_title'),
    contactPhone: first('contact_phone'),
    contactEmail: first('contact_email'),
  };
}
