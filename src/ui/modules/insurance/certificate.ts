import { parseIsoDate, toIsoDate } from '../../../rules/values/dates.ts';
import type { Settings } from '../../kit/index.ts';

/** What is read from a certificate of insurance; a field that was not found is empty. */
export interface CertificateFields {
  policyNumber: string;
  insurer: string;
  expiryDate: string;
  insuredName: string;
  generalLiabilityLimit: string;
}

/** A case-insensitive regular expression in which a space matches any white space. */
const pattern = (...parts: string[]) => new RegExp(parts.join('').replaceAll(' ', String.raw`\s+`), 'im');

const LETTER = 'a-zà-öø-ÿ';
const COMPANY = String.raw`([${LETTER}][${LETTER}\s&.,'’-]{2,50}?)`;
// `extractPdfText` puts a tab between the columns of a form.
const COMPANY_AFTER_COLON = String.raw`\s*[:-]\s*${COMPANY}(?=[\t\n,\d]|$)`;
const INSURED = String.raw`([${LETTER}][${LETTER}\d\s&.,'’-]{2,60}?)`;
const DATE = String.raw`\s*(?:[:-]\s*)?(\d{1,2}[/-]\d{1,2}[/-]\d{2,4})`;
const LIMIT = String.raw`\s*(?:[:$-]\s*)?(?:\$\s*)?([\d,]{4,})`;

/** For each field its patterns, tried in order; the first group is the value. */
const COI_FIELD_PATTERNS: Record<keyof CertificateFields, RegExp[]> = {
  policyNumber: [
    // A match without a digit would be the next heading of a table, as in "POLICY NUMBER  POLICY EFF".
    pattern(String.raw`policy (?:no\.?|number|#)[:\s]+(?=[a-z/-]*\d)([a-z\d/-]{4,30})`),
    pattern(String.raw`(?:^|\s)(?:pol\.?(?:\s*#)?|policy\s*#)\s*([a-z]{1,4}[-\s]?\d{4}[\d-]*)`),
  ],
  insurer: [
    pattern(String.raw`(?:insurer(?: [a-f])?|insurance company|insurance co\.?)`, COMPANY_AFTER_COLON),
    pattern('(?:company name|insuring company)', COMPANY_AFTER_COLON),
    pattern(String.raw`(?:acord \d+|this is to certify)[^.]*?(?:insured by|with) `, COMPANY, String.raw`(?=[\n.])`),
  ],
  expiryDate: [
    pattern('(?:expiration|expiry) date', DATE),
    pattern('policy (?:period )?(?:to|through|expires?)', DATE),
    pattern('valid (?:until|to|through)', DATE),
  ],
  insuredName: [
    pattern(String.raw`insured\s*[:-]\s*`, INSURED, String.raw`(?=[\t\n]|,\s*\d|\s{3})`),
    pattern(String.raw`(?:this certifies that|certificate holder)\s*(?:[:-]\s*)?`, INSURED, String.raw`(?=[\t\n]|is insured)`),
  ],
  generalLiabilityLimit: [pattern('(?:general aggregate|aggregate limit)', LIMIT), pattern('each occurrence', LIMIT)],
};

/** Day first, or as Americans write it month first, unless only the other order can be a date. */
function readExpiryDate(text: string, isAmerican: boolean): string {
  const [first, second, year] = text.split(/[/-]/);
  if (!first || !second || !year) return '';
  const monthFirst = isAmerican ? Number(first) <= 12 : Number(second) > 12;
  const [month, day] = (monthFirst ? [first, second] : [second, first]).map(part => part.padStart(2, '0'));
  const date = `${year.length === 2 ? `20${year}` : year}-${month}-${day}`;
  return toIsoDate(parseIsoDate(date)) === date ? date : '';
}

export function matchCertificateFields(text: string, { date_locale, market }: Settings = {}): CertificateFields {
  const find = (field: keyof CertificateFields) =>
    (COI_FIELD_PATTERNS[field].map(regex => regex.exec(text)?.[1]?.trim()).find(Boolean) ?? '').replace(/\s{2,}/g, ' ');
  // The ACORD forms are American, and dated so in Canada, too.
  const isAmerican = /\bacord\b/i.test(text) || (date_locale ? /en-US/i.test(date_locale) : market === 'US');
  return {
    policyNumber: find('policyNumber'),
    insurer: find('insurer'),
    expiryDate: readExpiryDate(find('expiryDate'), isAmerican),
    insuredName: find('insuredName'),
    generalLiabilityLimit: find('generalLiabilityLimit'),
  };
}
