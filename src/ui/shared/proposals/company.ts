import { companyAddressLine } from '../../../rules/values/company-address.ts';
import type { Settings } from '../../kit/data/app-context.ts';
import { logoOf } from '../../kit/print/page.ts';

export type Company = ReturnType<typeof companyOf>;

/** The letterhead and signer of proposals and contracts. Missing settings are empty strings. */
export function companyOf(settings: Settings) {
  const first = (...keys: string[]) => keys.map(key => settings[key]?.trim()).find(Boolean) ?? '';
  const signature = first('signature_path');
  return {
    name: first('company_name'),
    address: companyAddressLine(settings) || first('address'),
    phone: first('company_phone', 'phone'),
    email: first('company_email', 'email'),
    currency: first('currency'),
    gstNumber: first('gst_number'),
    wsibNumber: first('wsib_number'),
    logoUrl: logoOf(settings) ?? '',
    // A proposal leaves the computer, so only a picture that is embedded in it can be shown.
    signatureUrl: /^data:image\//i.test(signature) ? signature : '',
    contactName: first('contact_name'),
    contactTitle: first('contact_title'),
    contactPhone: first('contact_phone'),
    contactEmail: first('contact_email'),
  };
}
