import { Link } from 'lucide-react';
import { useState } from 'react';
import { mediumDate } from '../../../rules/values/dates.ts';
import { randomToken } from '../../../rules/values/text.ts';
import {
  ActionButton,
  Card,
  type Column,
  confirm,
  copyToClipboard,
  FormField,
  Input,
  type Project,
  refuseIncompleteDate,
  Table,
  toast,
  useAppContext,
  useUnsaved,
} from '../../kit/index.ts';

export interface OwnerShareLink {
  id: number;
  token: string;
  url?: string;
  project_id: number;
  project_name: string;
  recipient_name: string;
  recipient_email: string;
  sections: readonly string[];
  expires_at: string;
  created_at: string;
  access_count: number;
}

const HOST_SETTING = 'owner_portal_host';
const NO_RECIPIENT = { recipient_name: '', recipient_email: '', expires_at: '' };

/** The address may be typed with its scheme or a last slash. */
const hostOf = (address: string | null | undefined) => (address ?? '').trim().replace(/^https?:\/\/|\/+$/gi, '');
const linkTo = (host: string, token: string) => `https://${host}/s/${token}`;

async function copyLink(url: string, done: string): Promise<void> {
  if (await copyToClipboard(url)) toast.success(done);
  else toast.error('Could not copy the link');
}

export function ShareCard({
  project,
  sections,
  onCreate,
}: {
  project: Project;
  sections: readonly string[];
  onCreate: (link: OwnerShareLink) => void;
}) {
  const { settings, saveSettings, mayWrite } = useAppContext();
  const [address, setAddress] = useState<string>();
  const [recipient, setRecipient] = useState<typeof NO_RECIPIENT>();
  useUnsaved(Object.values(recipient ?? {}).some(Boolean));
  const host = hostOf(address ?? settings[HOST_SETTING]);

  const saveAddress = () => address !== undefined && host !== settings[HOST_SETTING] && saveSettings({ [HOST_SETTING]: host });
  const create = () => {
    if (!recipient?.recipient_email.trim() || refuseIncompleteDate()) return;
    const [now, token] = [new Date(), randomToken(24)];
    const url = linkTo(host, token);
    onCreate({
      ...recipient,
      id: now.getTime(),
      token,
      url,
      project_id: project.id,
      project_name: project.name,
      sections,
      created_at: now.toISOString(),
      access_count: 0,
    });
    setRecipient(undefined);
    void copyLink(url, 'Share link copied — paste it into your email to the client');
  };
  const bound = (key: keyof typeof NO_RECIPIENT) => ({
    value: recipient?.[key],
    onChange: (event: { target: { value: string } }) => setRecipient({ ...recipient!, [key]: event.target.value }),
  });

  return (
    <Card title="Share with Client">
      {recipient ? (
        <form
          className="stack"
          noValidate
          onSubmit={event => {
            event.preventDefault();
            create();
          }}
        >
          <Input autoFocus aria-label="Recipient name" placeholder="Recipient name" {...bound('recipient_name')} />
          <Input type="email" aria-label="Recipient email" placeholder="client@example.com" {...bound('recipient_email')} />
          <FormField label="Expires">
            <Input type="date" {...bound('expires_at')} />
          </FormField>
          <div className="line">
            <ActionButton label="Cancel" run={() => setRecipient(undefined)} />
            <button type="submit" className="button main" disabled={!recipient.recipient_email.trim()}>
              Generate Link
            </button>
          </div>
        </form>
      ) : (
        <div className="stack">
          <FormField label="Owner portal address" hint={host ? undefined : 'Share links need the address of your owner portal.'}>
            <Input
              placeholder="portal.example.com"
              disabled={!mayWrite}
              value={address ?? settings[HOST_SETTING] ?? ''}
              onChange={event => setAddress(event.target.value)}
              onBlur={saveAddress}
            />
          </FormField>
          <ActionButton label="Create Share Link" icon={<Link />} disabled={!host || !mayWrite} run={() => setRecipient(NO_RECIPIENT)} />
        </div>
      )}
    </Card>
  );
}

const REVOKE = { title: 'Revoke Access?', message: 'Remove this owner portal share link?', confirmLabel: 'Revoke', danger: true };

export function ShareLinks({ links, onRevoke }: { links: OwnerShareLink[]; onRevoke: (id: number) => void }) {
  const { settings } = useAppContext();
  if (links.length === 0) return null;
  const urlOf = (link: OwnerShareLink) => link.url || linkTo(hostOf(settings[HOST_SETTING]), link.token);
  const columns: Column<OwnerShareLink>[] = [
    { key: 'recipient_name', label: 'Recipient' },
    { key: 'recipient_email', label: 'Email' },
    {
      label: 'Share Link',
      value: urlOf,
      show: link => (
        <button type="button" className="link cut" title={urlOf(link)} onClick={() => copyLink(urlOf(link), 'Share link copied')}>
          {urlOf(link)}
        </button>
      ),
    },
    { key: 'expires_at', label: 'Expires', as: mediumDate, fit: true },
    { key: 'access_count', label: 'Access', as: count => `${count}x`, align: 'right' },
    { key: 'created_at', label: 'Created', as: mediumDate, fit: true },
    {
      align: 'right',
      show: link => <ActionButton tone="quiet" label="Revoke" run={async () => (await confirm(REVOKE)) && onRevoke(link.id)} />,
    },
  ];
  return (
    <Card title={`Active Share Links (${links.length})`}>
      <Table label="Active Share Links" columns={columns} data={links} />
    </Card>
  );
}
