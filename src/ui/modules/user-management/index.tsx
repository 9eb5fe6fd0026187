import { recordScreen, type Tab } from '../../kit/index.ts';
import { useLocalAuth } from '../../shell/index.ts';
import { LocalUsersTab } from './local-users.tsx';
import { CloudTeamTab } from './team/cloud-team.tsx';
import './user-management.css';

const CLOUD: Tab = { title: 'Cloud team', Component: CloudTeamTab };
const HEADING = {
  title: 'User Management',
  line: 'Manage who in your company can sign in, what they can see, and what they can change.',
};
const Everybody = recordScreen({ ...HEADING, tabs: [LocalUsersTab, CLOUD] });
const TeamOnly = recordScreen({ ...HEADING, tabs: [CLOUD] });

export default function UsersHub({ tab }: { tab?: string }) {
  const { can } = useLocalAuth();
  return can('user-management') ? <Everybody tab={tab} /> : <TeamOnly tab={tab} />;
}

export const TeamEntry = () => <UsersHub tab={CLOUD.title} />;
