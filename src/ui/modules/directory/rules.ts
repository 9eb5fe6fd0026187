import { joinFilled } from '../../../rules/values/text.ts';
import type { Row } from '../../../schema/tables.ts';

export type Contact = Row<'contacts'>;

export const displayName = ({ first_name, last_name, company }: Partial<Contact>) =>
  joinFilled(' ', first_name, last_name) || company || '';

export const contactInitials = ({ first_name, last_name, company }: Partial<Contact>) =>
  (joinFilled('', first_name?.[0], last_name?.[0]) || company?.[0] || '?').toUpperCase();

export const cityLine = ({ city, province }: Contact) => (city ? joinFilled(', ', city, province) : '');

export const addressLine = ({ address, city, province, postal_code }: Contact) =>
  address || city ? joinFilled(', ', address, city, province, postal_code) : '';

export const searchText = ({ first_name, last_name, company, email, phone, mobile, title }: Contact) =>
  joinFilled(' ', first_name, last_name, company, email, phone, mobile, title);

/** Undefined for an address that would run a script or open a local file. */
export function normaliseWebsiteUrl(website: string | null): string | undefined {
  const text = website?.trim();
  if (!text || /^(javascript|data|vbscript|file):/i.test(text)) return undefined;
  return /^https?:\/\//i.test(text) ? text : `http://${text}`;
}
