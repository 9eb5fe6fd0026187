import { defaultRegion } from '../../../rules/projects/regions.ts';
import { todayIso } from '../../../rules/values/dates.ts';
import { plural } from '../../../rules/values/text.ts';
import { searchable } from '../../../rules/values/values.ts';
import { api } from '../../api.ts';
import { appContext, Banner, choice, date, EmailLink, flag, heading, type Key, PhoneLink, register, text } from '../../kit/index.ts';
import { regionField } from '../../shared/projects/regions.ts';
import { CONSENT_METHODS, CONTACT_ROLES, PROVINCES } from './choices.ts';
import { ContactCards, ContactDetailsPanel, Initials, NO_CONTACTS, NO_MATCH } from './contact-views.tsx';
import { type Contact, cityLine, displayName, searchText } from './rules.ts';
import './directory.css';

const EXPORTED: Key<Contact>[] = ['first_name', 'last_name', 'company', 'role', 'title', 'phone', 'mobile', 'email', 'city', 'province'];

export default register(
  { list: api.getContacts, save: api.saveContact, remove: api.deleteContact },
  {
    title: 'Project Directory',
    line: ({ rows }) => plural(rows.length, 'contact'),
    fields: [
      text('first_name', 'First Name'),
      text('last_name', 'Last Name'),
      text('company', 'Company'),
      choice('role', 'Role', CONTACT_ROLES),
      text('title', 'Title / Position', { short: 'Title', wide: true, placeholder: 'Project Manager, Site Super…' }),
      text('phone', 'Phone', { placeholder: '416-000-0000' }),
      text('phone_ext', 'Ext.', { placeholder: '123' }),
      text('mobile', 'Mobile', { placeholder: '647-000-0000' }),
      text('fax', 'Fax'),
      text('email', 'Email', { type: 'email', wide: true }),
      text('website', 'Website', { wide: true, placeholder: 'https://…' }),
      text('address', 'Street Address', { wide: true }),
      text('city', 'City'),
      regionField('province', PROVINCES),
      text('postal_code', 'Postal Code', { placeholder: 'M5V 3A8' }),
      flag('is_primary', 'Primary contact for this role'),
      text('notes', 'Notes', { rows: 2 }),
      heading('CASL Consent (email / SMS)'),
      choice('casl_consent_method', 'Consent Method', CONSENT_METHODS, {
        placeholder: '— no consent recorded —',
        fills: contact => ({
          casl_consent_given_at: contact.casl_consent_method ? contact.casl_consent_given_at || todayIso() : null,
        }),
      }),
      date('casl_consent_given_at', 'Consent Date', { locked: contact => (contact.casl_consent_method ? undefined : '') }),
    ],
    extra: ({ draft }) =>
      draft.casl_consent_method ? (
        <p className="banner tone-green">Consent recorded — this contact may receive email/SMS notifications.</p>
      ) : (
        <Banner tone="yellow">No consent — do not send notifications to this contact until consent is captured.</Banner>
      ),
    blank: () => ({ role: 'Subcontractor', province: defaultRegion(appContext().settings), is_primary: 0 }),
    checks: [[contact => contact.first_name || contact.company, 'First name or company required']],
    columns: [
      {
        label: 'Name',
        value: displayName,
        show: contact => (
          <span className="named">
            <Initials contact={contact} />
            {displayName(contact)}
          </span>
        ),
      },
      'company',
      'role',
      { key: 'phone', show: contact => <PhoneLink number={contact.phone} /> },
      { key: 'email', show: contact => <EmailLink address={contact.email} /> },
      { label: 'City', value: cityLine },
    ],
    views: { Grid: list => <ContactCards list={list} />, List: 'table' },
    beside: contact => <ContactDetailsPanel contact={contact} />,
    search: (contact, typed) => searchable(searchText(contact)).includes(typed),
    filters: { role: 'All Roles' },
    csv: { name: 'project-directory', columns: EXPORTED },
    print: { name: 'Project Directory', columns: EXPORTED },
    texts: {
      add: 'Add Contact',
      edit: 'Edit Contact',
      save: 'Save Contact',
      search: 'Search name, company, email, phone…',
      added: 'Contact added',
      updated: 'Contact updated',
      notSaved: 'Failed to save contact',
      deleted: 'Contact deleted',
      notLoaded: 'Failed to load contacts',
      empty: NO_CONTACTS,
      noMatch: NO_MATCH,
      remove: contact => ({
        title: `Delete contact "${displayName(contact)}"?`,
        message: 'The contact card will be removed from the directory.',
        confirmLabel: 'Delete',
        danger: true,
      }),
    },
  },
);
