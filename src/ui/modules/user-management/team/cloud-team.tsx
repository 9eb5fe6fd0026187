import { CloudOff, Lock } from 'lucide-react';
import { EmptyState, recordScreen } from '../../../kit/index.ts';
import { useAuth } from '../../../shell/index.ts';
import { TeamActivityTab } from './activity-tab.tsx';
import { CustomRolesTab } from './custom-roles.tsx';
import { TeamMembersTab } from './members.tsx';
import { TEAM_ROLES } from './roles.ts';

const Team = recordScreen({ tabs: [TeamMembersTab, { title: 'Activity', Component: TeamActivityTab }, CustomRolesTab] });

const MANAGERS = ['owner', 'admin'];

/** The company's team in the cloud service. */
export function CloudTeamTab() {
  const { mode, user } = useAuth();
  if (mode === 'offline') {
    return (
      <EmptyState
        icon={<CloudOff />}
        title="No cloud service on this installation"
        message="A cloud team shares field entries and activity over the internet. The people of this computer need none."
      />
    );
  }
  return MANAGERS.includes(user?.role ?? '') ? <Team /> : <TeamAccessRestricted role={user?.role} />;
}

const TeamAccessRestricted = ({ role }: { role?: string }) => (
  <EmptyState
    icon={<Lock />}
    title="Restricted"
    message="Only Owners and Admins can manage team members."
    action={
      <p>
        Your role: <strong>{role ? TEAM_ROLES.label(role) : '—'}</strong>
      </p>
    }
  />
);
