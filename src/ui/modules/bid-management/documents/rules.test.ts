import { expect, it } from 'vitest';
import {
  type BidDocument,
  BLANK_DOCUMENT,
  missingFrom,
  prefilledDocument,
  readDocument,
  recipientPool,
  storedContent,
  unfilledPlaces,
} from './rules.ts';

const textOf = (document: BidDocument, section: string) => document.sections.find(({ id }) => id === section)!.content;

it('fills in the details as typed, and leaves the holdback and the other dates alone', () => {
  const document = prefilledDocument({
    projectName: 'Lot $& [OWNER] 10%',
    client: 'Acme',
    dueDate: '2026-03-05',
    dueTime: '14:00',
    bidBond: '5%',
  });
  expect(textOf(document, 'cover')).toMatch(
    /Name: Lot \$& \[OWNER\] 10%\n.*\[ADDRESS\]\n.*Acme\n.*March 5, 2026 at 14:00\n.*Prepared: \[DATE\]/s,
  );
  expect(textOf(document, 'instructions')).toContain('A bid bond of 5% of');
  expect(textOf(document, 'terms')).toContain('Holdback: 10%');
});

it('opens what was stored, with the default text where it is missing or damaged', () => {
  const open = (content: string) => readDocument({ title: 'T', project_name: null, content }).sections;
  const edited = prefilledDocument({ projectName: 'Arena' });
  expect(open(storedContent(edited))).toEqual(edited.sections);
  expect(open('[null, {"id":"cover","content":""}, {"id":"other"}]')).toEqual(
    BLANK_DOCUMENT.sections.with(0, { id: 'cover', title: 'Cover Page', content: '' }),
  );
  for (const damaged of ['not JSON', '{}', '']) expect(open(damaged)).toEqual(BLANK_DOCUMENT.sections);
});

it('counts the places left to the sender, and neither tick boxes nor what the bidder fills in', () => {
  const sections = BLANK_DOCUMENT.sections.filter(({ id }) => ['bid_form', 'scope', 'terms', 'appendix'].includes(id));
  expect(unfilledPlaces({ ...BLANK_DOCUMENT, sections })).toEqual([{ title: 'Scope of Work', count: 6 }]);
});

it.each([
  ['of the bid', 'Mill Lofts', 'January 13, 2027', []],
  ['that was edited by hand', 'MILL LOFTS', '13 Jan', []],
  ['older than an addendum', 'Mill Lofts', 'December 30, 2026', ['the closing date January 13, 2027']],
  ['of another tender', 'Fire Hall', 'January 1, 2027', ['Mill Lofts', 'the closing date January 13, 2027']],
])('names what a document %s lacks', (_name, projectName, closing, missing) => {
  const sections = [{ id: 'cover', title: 'Cover Page', content: `Bid Due: ${closing} at 14:00` }];
  expect(missingFrom({ title: 'Bid', projectName, sections }, { project_name: 'Mill Lofts', bid_due_date: '2027-01-13' })).toEqual(missing);
});

const invited = (contact_email: string, sub_company: string) => ({ contact_email, sub_company, contact_name: '' });
const listed = (email: string | null, company_name: string) => ({ email, company_name, contact_name: '' });

it('pools each address once, the invited first', () => {
  const pool = recipientPool(
    [invited('z@x.ca', 'Zed'), invited('', 'Mute'), invited('z@x.ca', 'Zed Ltd')],
    [listed('a@x.ca', 'Apex'), listed(null, 'Mute'), listed('z@x.ca', 'Z')],
  );
  expect(pool.map(({ company_name, invited, registered }) => [company_name, invited, registered])).toEqual([
    ['Zed Ltd', true, true],
    ['Apex', false, true],
  ]);
});

it.each([
  ['was corrected', [listed('new@x.ca', 'Zed')], ['new@x.ca']],
  ['is still there', [listed('new@x.ca', 'Zed'), listed('old@x.ca', 'Zed')], ['old@x.ca']],
  ['gave way to several', [listed('new@x.ca', 'Zed'), listed('other@x.ca', 'Zed')], ['old@x.ca']],
  ['is gone with its company', [listed('a@x.ca', 'Apex')], ['old@x.ca']],
  ['was missing, as that of another still is', [listed('new@x.ca', 'Zed'), listed('', 'Apex')], ['new@x.ca'], ''],
])('asks an invited bidder whose address %s', (_name, registry, expected, address = 'old@x.ca') => {
  const pool = recipientPool([invited(address, 'Zed')], registry);
  expect(pool.filter(recipient => recipient.invited).map(({ email }) => email)).toEqual(expected);
});
