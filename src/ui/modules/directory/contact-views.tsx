import { Building2, Mail, Pencil, Phone, Plus, Smartphone, Trash2, UserRound } from 'lucide-react';
import type { ReactNode, Ref } from 'react';
import {
  ActionButton,
  Badge,
  Details,
  EmailLink,
  EmptyState,
  PhoneLink,
  type RecordList,
  StatusBadge,
  useGrowingList,
  useMayWrite,
} from '../../kit/index.ts';
import { CONTACT_ROLES } from './choices.ts';
import { addressLine, type Contact, cityLine, contactInitials, displayName, normaliseWebsiteUrl } from './rules.ts';

type ContactList = RecordList<Contact, { rows: Contact[]; shown: Contact[] }>;

export const NO_CONTACTS = { icon: <UserRound />, title: 'No contacts found', message: 'Add your first contact.' };
export const NO_MATCH = { ...NO_CONTACTS, message: 'Try adjusting your search or filter.' };

export const Initials = ({ contact }: { contact: Contact }) => (
  <span className={`directory-initials tone-${CONTACT_ROLES.tone(contact.role)}`} aria-hidden="true">
    {contactInitials(contact)}
  </span>
);

const withIcon = (icon: ReactNode, content: ReactNode) => (
  <span className="named quiet">
    {icon}
    <span className="cut">{content}</span>
  </span>
);

function ContactCard({ contact, list, ref }: { contact: Contact; list: ContactList; ref?: Ref<HTMLElement> }) {
  const mayWrite = useMayWrite();
  const phone = contact.phone || contact.mobile;
  return (
    <article ref={ref} className="card contact">
      <header>
        <Initials contact={contact} />
        <div>
          <button type="button" className="name" onClick={() => list.select(contact)}>
            {displayName(contact)}
          </button>
          {contact.first_name && <p className="quiet">{contact.company}</p>}
        </div>
      </header>
      <p>
        <StatusBadge status={contact.role} of={CONTACT_ROLES} /> {contact.title}
      </p>
      {phone && withIcon(<Phone aria-hidden="true" />, <PhoneLink number={phone} />)}
      {contact.email && withIcon(<Mail aria-hidden="true" />, <EmailLink address={contact.email} />)}
      <footer>
        <span className="quiet">{cityLine(contact)}</span>
        {mayWrite && <ActionButton iconOnly label="Edit" icon={<Pencil />} run={() => list.edit(contact)} />}
        {mayWrite && <ActionButton iconOnly tone="danger" label="Delete" icon={<Trash2 />} run={() => list.remove(contact)} />}
      </footer>
    </article>
  );
}

export function ContactCards({ list }: { list: ContactList }) {
  const mayWrite = useMayWrite();
  const { rows, shown } = list.context;
  const { drawn, refAt } = useGrowingList(shown);
  if (rows.length === 0) {
    return (
      <EmptyState
        {...NO_CONTACTS}
        action={mayWrite && <ActionButton tone="main" label="Add Contact" icon={<Plus />} run={() => list.add()} />}
      />
    );
  }
  if (shown.length === 0) return <EmptyState {...NO_MATCH} />;
  return (
    <div className="directory-cards">
      {drawn.map((contact, index) => (
        <ContactCard key={contact.id} ref={refAt(index)} contact={contact} list={list} />
      ))}
    </div>
  );
}

export function ContactDetailsPanel({ contact }: { contact: Contact }) {
  const { company, phone, phone_ext, mobile, email, website } = contact;
  const link = normaliseWebsiteUrl(website);
  return (
    <div className="directory-details stack">
      <h3>Contact Details</h3>
      <div className="named">
        <Initials contact={contact} />
        <div>
          <p className="strong">{displayName(contact)}</p>
          <StatusBadge status={contact.role} of={CONTACT_ROLES} />{' '}
          {Boolean(contact.is_primary) && <Badge tone="purple">Primary Contact</Badge>}
        </div>
      </div>
      <Details
        of={{
          Company: company && (
            <span className="named">
              <Building2 className="quiet" aria-hidden="true" />
              {company}
            </span>
          ),
          Title: contact.title,
          Phone:
            phone &&
            withIcon(
              <Phone aria-hidden="true" />,
              <>
                <PhoneLink number={phone} />
                {phone_ext && ` x${phone_ext}`}
              </>,
            ),
          Mobile: mobile && withIcon(<Smartphone aria-hidden="true" />, <PhoneLink number={mobile} />),
          Fax: contact.fax,
          Email: email && withIcon(<Mail aria-hidden="true" />, <EmailLink address={email} />),
          Website: link ? (
            <a href={link} target="_blank" rel="noreferrer">
              {website}
            </a>
          ) : (
            website
          ),
          Address: addressLine(contact),
          Notes: contact.notes && <span className="lines-kept">{contact.notes}</span>,
        }}
      />
    </div>
  );
}
