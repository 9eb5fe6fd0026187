import { Check, Cloud, CloudUpload } from 'lucide-react';
import { useState } from 'react';
import { productIdentity } from '../../../../data/product.ts';
import { exactDateAndTime } from '../../../../rules/values/dates.ts';
import { plural } from '../../../../rules/values/text.ts';
import { ActionButton, Badge, Banner, confirm, type Project, SettingsHelpBox, SettingsSection, toast } from '../../../kit/index.ts';
import { cloudErrorText, cloudProjectsClient, useAuth, useProjects } from '../../../shell/index.ts';

/** The only fields of a project that are sent to the cloud. Amounts never are. */
const pushedRecord = (project: Project) => ({
  desktopLocalId: project.id,
  name: project.name,
  projectCode: project.project_code,
  clientName: project.client_name || project.client,
  address: project.address,
  province: project.province,
  status: project.status,
  isArchived: false,
});

export function CloudSyncPanel() {
  const { mode, status } = useAuth();
  return (
    <SettingsSection title="Cloud Sync" icon={<Cloud />}>
      {mode === 'offline' ? (
        <div className="box dashed">
          <h3>Offline-only mode</h3>
          <p className="quiet">This installation runs entirely on this machine.</p>
        </div>
      ) : status === 'authenticated' ? (
        <CloudAccount />
      ) : (
        <Banner tone="yellow">You're not signed in. Restart the app to sign in.</Banner>
      )}
    </SettingsSection>
  );
}

function CloudAccount() {
  const { user, org, accessToken, logout } = useAuth();
  const { projects } = useProjects();
  const [pushedAt, setPushedAt] = useState<string>();

  const push = async () => {
    if (projects.length === 0) return toast.error('No projects to sync');
    try {
      const count = (await cloudProjectsClient.pushMany(accessToken, projects.map(pushedRecord)))?.count;
      if (typeof count !== 'number') return toast.error('Push failed');
      setPushedAt(new Date().toISOString());
      toast.success(`Pushed ${plural(count, 'project')} to cloud — mobile crew can now select them`);
    } catch (error) {
      toast.error(cloudErrorText(error) || 'Push failed');
    }
  };
  const signOut = async () => {
    if (await confirm({ title: 'Sign out?', message: "You'll need to log back in to use cloud features.", confirmLabel: 'Sign out' }))
      await logout();
  };

  return (
    <>
      <SettingsHelpBox title="What is cloud sync?" defaultOpen>
        <p>Cloud sync connects this desktop to the other users of your company. Three things flow:</p>
        <ul>
          <li>
            <strong>Your project list goes out,</strong> so that mobile field crews see the projects created here.
          </li>
          <li>
            <strong>Field entries come in:</strong> daily reports, photos, safety, deficiency, time and quality entries made on phones
            appear in their desktop modules.
          </li>
          <li>
            <strong>Permissions go both ways:</strong> the administrator decides in the Team module what each user sees.
          </li>
        </ul>
        <p>Project financials, estimates, receivables, payables and accounting stay on this desktop and never sync.</p>
      </SettingsHelpBox>
      <div className="tiles-row">
        <div className="box action-card">
          <div>
            <Badge tone="green">
              <Check />
              Connected
            </Badge>
          </div>
          <p>
            Signed in as <strong>{user?.email}</strong>
            <br />
            Organization: <strong>{org?.name || '—'}</strong>
          </p>
          <ActionButton label="Sign out" run={signOut} />
        </div>
        <div className="box action-card">
          <h3>Push projects to cloud</h3>
          <p className="quiet">
            Send your project list to the cloud so your mobile field crew can pick a project and submit field logs, daily reports, safety
            entries, and photos against it.
          </p>
          {pushedAt && <p className="text-green">✓ Last pushed {exactDateAndTime(pushedAt)}</p>}
          <ActionButton label={`Push ${plural(projects.length, 'project')}`} icon={<CloudUpload />} run={push} />
        </div>
        <div className="box action-card">
          <h3>Mobile setup</h3>
          <p className="quiet">
            Field crews install the mobile app from the address below. Once you have invited them in the Team module, they sign in with
            their email and password.
          </p>
          <code className="selectable">{productIdentity.mobileAppUrl}</code>
        </div>
      </div>
    </>
  );
}
