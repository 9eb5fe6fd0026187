import { Download, ExternalLink, RefreshCw } from 'lucide-react';
import { createContext, type ReactNode, useContext, useEffect, useState } from 'react';
import { productIdentity } from '../../../../data/product.ts';
import { api } from '../../../api.ts';
import { ActionButton, act, Badge, ProgressBar, SettingsSection, type Tone } from '../../../kit/index.ts';

type UpdateStatus =
  | { phase: 'unchecked' | 'checking' | 'manual' | 'none' }
  | { phase: 'available' | 'ready'; version: string }
  | { phase: 'downloading'; percent: number }
  | { phase: 'error'; message: string };

const UNCHECKED: UpdateStatus = { phase: 'unchecked' };
const UpdateContext = createContext<[UpdateStatus, (status: UpdateStatus) => void]>([UNCHECKED, () => {}]);

/** Listens to the updater while the settings are open, so that its status survives a change of tab. */
export function UpdateStatusProvider({ children }: { children: ReactNode }) {
  const [status, setStatus] = useState(UNCHECKED);
  useEffect(() => {
    const subscriptions = [
      api.onUpdateAvailable(({ version }) => setStatus({ phase: 'available', version })),
      api.onUpdateProgress(({ percent }) => setStatus({ phase: 'downloading', percent: Math.round(percent || 0) })),
      api.onUpdateDownloaded(({ version }) => setStatus({ phase: 'ready', version })),
      api.onUpdateNotAvailable(() => setStatus({ phase: 'none' })),
      api.onUpdateError(({ message }) => setStatus({ phase: 'error', message })),
    ];
    return () => {
      for (const unsubscribe of subscriptions) unsubscribe();
    };
  }, []);
  return <UpdateContext value={[status, setStatus]}>{children}</UpdateContext>;
}

function describe(status: UpdateStatus): { badge?: string; tone?: Tone; text: ReactNode } {
  switch (status.phase) {
    case 'unchecked':
      return {
        badge: 'Not checked',
        text: 'Updates are delivered via the installer. Click "Check for updates" to see if a newer version is available to download.',
      };
    case 'checking':
      return { badge: 'Checking', text: 'Checking for the latest version…' };
    case 'manual':
      return {
        badge: 'Installer-delivered',
        text: 'Updates for this build are delivered via the installer. Download the latest version and run it to update — your data is preserved.',
      };
    case 'available':
      return { text: `v${status.version} found — downloading in the background.` };
    case 'downloading':
      return {
        badge: 'Downloading',
        tone: 'blue',
        text: (
          <>
            Downloading update <strong>{status.percent}%</strong> complete
          </>
        ),
      };
    case 'ready':
      return {
        badge: 'Ready',
        tone: 'green',
        text: (
          <>
            Version <strong>v{status.version}</strong> is ready — click "Install Now" to restart and apply.
          </>
        ),
      };
    case 'none':
      return { badge: '✓ Up to date', text: "You're running the latest version. We'll notify you when a new release is available." };
    case 'error':
      return { badge: 'Error', tone: 'red', text: <span className="text-red">Update error: {status.message}</span> };
  }
}

export function SoftwareUpdates() {
  const [status, setStatus] = useContext(UpdateContext);
  const { badge, tone, text } = describe(status);
  const check = async () => {
    setStatus({ phase: 'checking' });
    const answer = await api.checkForUpdate().catch(() => undefined);
    if (!answer?.ok) setStatus({ phase: 'manual' });
  };

  const { phase } = status;
  const button =
    phase === 'ready' ? (
      <ActionButton
        label="Install Now"
        tone="main"
        icon={<Download />}
        run={() => act(api.installUpdate, { failed: 'The update could not be installed' })}
      />
    ) : phase === 'manual' ? (
      <ActionButton
        label="Get latest version"
        icon={<ExternalLink />}
        run={() => act(() => api.openExternal(productIdentity.releasesUrl))}
      />
    ) : (
      <ActionButton label="Check for updates" icon={<RefreshCw />} disabled={phase === 'checking' || phase === 'downloading'} run={check} />
    );
  return (
    <SettingsSection title="Software Updates" badge={badge && <Badge tone={tone}>{badge}</Badge>} line={text} aside={button}>
      {status.phase === 'downloading' && <ProgressBar label="Download" percent={status.percent} />}
    </SettingsSection>
  );
}
