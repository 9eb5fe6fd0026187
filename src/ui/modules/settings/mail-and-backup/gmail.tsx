import { Check, Mail } from 'lucide-react';
import { useState } from 'react';
import { api } from '../../../api.ts';
import {
  ActionButton,
  act,
  Badge,
  Input,
  readAgainOnly,
  SettingsSection,
  toast,
  useBusy,
  useFreshRead,
  useMayWrite,
} from '../../../kit/index.ts';

const NO_CLIENT = { clientId: '', clientSecret: '' };

async function disconnect(): Promise<void> {
  await act(api.gmail.disconnect, { done: 'Gmail disconnected', failed: 'Could not disconnect Gmail' });
  await readAgainOnly(api.gmail.status);
}

export function GmailConnectPanel() {
  const { data: status, loading } = useFreshRead(api.gmail.status);
  const mayWrite = useMayWrite();
  const [setupOpen, setSetupOpen] = useState(false);
  const [client, setClient] = useState(NO_CLIENT);
  // One busy flag for saving and connecting. The tokens are stored outside the database, so no change notice triggers a new read.
  const [runAlone, busy] = useBusy(async (step: () => Promise<void>) => {
    await step();
    await readAgainOnly(api.gmail.status);
  });

  const saveClient = async () => {
    const config = { clientId: client.clientId.trim(), clientSecret: client.clientSecret.trim() };
    if (!config.clientId) return toast.error('Paste your Google Client ID');
    if (!(await act(() => api.gmail.setConfig(config), { done: 'Google client saved', failed: 'Could not save' })).ok) return;
    setSetupOpen(false);
    setClient(NO_CLIENT);
  };
  const connect = async () => {
    await act(api.gmail.connect, {
      done: account => `Gmail connected — ${(account.ok && account.email) || ''}`,
      failed(error) {
        if (error !== 'GMAIL_NOT_CONFIGURED') return error || 'Connection failed';
        setSetupOpen(true);
        return 'Add your Google Client ID first';
      },
    });
  };

  const connected = Boolean(status?.connected);
  return (
    <SettingsSection
      title="Connect Gmail"
      icon={<Mail />}
      badge={<Badge tone="blue">RECOMMENDED</Badge>}
      line="OAuth — one click, no app password. Read & send Gmail inside the app; the token is encrypted on this device."
      aside={
        connected ? (
          <Badge tone="green">
            <Check />
            Connected
          </Badge>
        ) : (
          !loading && <span className="quiet">Not connected</span>
        )
      }
    >
      {connected ? (
        <div className="row">
          <p>
            Signed in as <strong>{status?.email || 'Gmail'}</strong>
          </p>
          <ActionButton label="Disconnect" tone="danger" disabled={!mayWrite} run={disconnect} />
        </div>
      ) : (
        <div className="line">
          <ActionButton label="Connect Gmail" icon={<Mail />} disabled={busy || !mayWrite} run={() => runAlone(connect)} />
          <ActionButton label="Developer setup" tone="quiet" disabled={!mayWrite} run={() => setSetupOpen(!setupOpen)} />
          {!loading && !status?.configured && <Badge tone="yellow">Client ID needed</Badge>}
        </div>
      )}
      {setupOpen && !connected && (
        <div className="box stack">
          <p className="quiet">
            One-time setup: in Google Cloud, enable the Gmail API and create an OAuth client ID of the kind Desktop app, then paste it here.
            It is stored encrypted on this device and shared by everyone on this installation.
          </p>
          <div className="row">
            <Input
              aria-label="Google Client ID"
              placeholder="Google Client ID"
              value={client.clientId}
              onChange={event => setClient({ ...client, clientId: event.target.value })}
            />
            <Input
              type="password"
              autoComplete="off"
              aria-label="Client secret"
              placeholder="Client secret (Desktop — paste if shown)"
              value={client.clientSecret}
              onChange={event => setClient({ ...client, clientSecret: event.target.value })}
            />
            <ActionButton label="Save client" disabled={busy} run={() => runAlone(saveClient)} />
          </div>
        </div>
      )}
    </SettingsSection>
  );
}
