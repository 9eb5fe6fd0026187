import { Copy, Send } from 'lucide-react';
import { useState } from 'react';
import { ActionButton, act, copyToClipboard, FormField, Input, Modal, readAgain, toast, useBusy, useRead } from '../../../kit/index.ts';
import { cloudSession, usersApi } from '../../../shell/index.ts';
import { listCustomRoles, RoleChip } from './custom-roles.tsx';
import { answered, TEAM_ROLE_DESCRIPTIONS, TEAM_ROLES } from './roles.ts';

const INVITED = TEAM_ROLES.options.filter(({ value }) => value !== 'owner');

export function InviteMemberDialog({ onClose }: { onClose: () => void }) {
  const { data: custom = [] } = useRead(listCustomRoles);
  const [email, setEmail] = useState('');
  const [role, setRole] = useState('viewer');
  const [link, setLink] = useState<string>();

  const [send, sending] = useBusy(async () => {
    if (!email.trim()) return;
    const outcome = await act(() => answered(usersApi.invite(cloudSession().accessToken, { email: email.trim(), role })));
    if (!outcome.ok) return;
    const address = outcome.value?.acceptUrl;
    if (address) {
      toast.success(`Invite created for ${email}`);
      setLink(address);
      return;
    }
    toast.success('Invite sent');
    onClose();
    await readAgain();
  });

  if (link) return <InviteLink link={link} onClose={onClose} />;
  const choice = (value: string, label: React.ReactNode, description?: string) => (
    <label key={value} className="choice">
      <input type="radio" name="role" checked={role === value} onChange={() => setRole(value)} />
      <span>
        {label}
        {description && <small>{description}</small>}
      </span>
    </label>
  );
  return (
    <Modal
      size="sm"
      title="Invite team member"
      onClose={onClose}
      onConfirm={send}
      footer={
        <>
          <button type="button" className="button" onClick={onClose}>
            Cancel
          </button>
          <button type="button" className="button main" disabled={sending || !email.trim()} onClick={send}>
            {sending ? <span className="spinner" /> : <Send />}
            Send invite
          </button>
        </>
      }
    >
      <div className="stack">
        <FormField label="Email address" required>
          <Input
            type="email"
            autoComplete="off"
            placeholder="jordan@yourcompany.ca"
            value={email}
            onChange={event => setEmail(event.target.value)}
          />
        </FormField>
        <fieldset className="choices">
          <legend>Role</legend>
          {INVITED.map(({ value, label }) => choice(String(value), <strong>{label}</strong>, TEAM_ROLE_DESCRIPTIONS[value]))}
          {custom.length > 0 && <h3>Custom roles</h3>}
          {custom.map(one => choice(`custom:${one.id}`, <RoleChip {...one} />, one.description))}
        </fieldset>
        <p className="hint">
          The invitee will receive a link to set their password and accept. Permissions can be fine-tuned per-module after they accept.
        </p>
      </div>
    </Modal>
  );
}

async function copy(link: string): Promise<void> {
  if (await copyToClipboard(link)) toast.success('Copied to clipboard');
  else toast.error('Clipboard access denied');
}

const InviteLink = ({ link, onClose }: { link: string; onClose: () => void }) => (
  <Modal
    size="sm"
    title="Invite team member"
    onClose={onClose}
    footer={
      <button type="button" className="button main" onClick={onClose}>
        Done
      </button>
    }
  >
    <div className="stack">
      <p>Invite link generated. Send this to the team member:</p>
      <div className="secret">
        <code>{link}</code>
      </div>
      <ActionButton label="Copy link" icon={<Copy />} run={() => copy(link)} />
      <p className="hint">Once email delivery is wired up, this step disappears — invites send automatically.</p>
    </div>
  </Modal>
);
