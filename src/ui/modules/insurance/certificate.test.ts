import { expect, it } from 'vitest';
import { type CertificateFields, matchCertificateFields } from './certificate.ts';

it.each<[string, keyof CertificateFields, string]>([
  ['POLICY NUMBER: AB-12345 Effective', 'policyNumber', 'AB-12345'],
  ['POLICY NUMBER\tPOLICY EFF\tPOLICY EXP', 'policyNumber', ''],
  ["INSURER A :\tL'Union Co-opérative\tPolicy Number: AB-1234", 'insurer', "L'Union Co-opérative"],
  ['Policy No. 123', 'policyNumber', ''],
  ['under Pol. # CGL 4471-02 of', 'policyNumber', 'CGL 4471-02'],
  ['Insurer:  Northern  Shield Mutual, Toronto', 'insurer', 'Northern Shield Mutual'],
  ['This is to certify that the firm is insured by Lakehead Assurance, Limited. It', 'insurer', 'Lakehead Assurance, Limited'],
  ["Named Insured: O'Neil & Sons 2 Ltd., 14 Main St\n", 'insuredName', "O'Neil & Sons 2 Ltd."],
  ['This certifies that Apex Roofing is insured\n', 'insuredName', 'Apex Roofing'],
  ['Each Occurrence $2,000,000 General Aggregate: $ 5,000,000', 'generalLiabilityLimit', '5,000,000'],
])('in %j the %s is %j', (text, field, value) => expect(matchCertificateFields(text)[field]).toBe(value));

it.each([
  ['Expiry Date: 03/04/26', {}, '2026-04-03'],
  ['Expiry Date: 03/04/26', { date_locale: 'en-US' }, '2026-03-04'],
  ['Expiry Date: 03/04/26', { market: 'US' }, '2026-03-04'],
  ['Expiry Date: 03/04/26', { market: 'US', date_locale: 'en-CA' }, '2026-04-03'],
  ['ACORD 25\tExpiration Date: 05/06/2027', { market: 'CA' }, '2027-05-06'],
  ['Valid until 12/25/2025', {}, '2025-12-25'],
  ['Policy period to 25-12-2025', { market: 'US' }, '2025-12-25'],
  ['Policy expires: 2-3-2025', {}, '2025-03-02'],
  ['Expiration date 13/14/2025', {}, ''],
  ['Expiration date 30/02/2025', {}, ''],
])('%j with %j expires on %j', (text, settings, date) => expect(matchCertificateFields(text, settings).expiryDate).toBe(date));
