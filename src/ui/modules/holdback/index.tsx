import { appContext, Badge, type Project, recordScreen, useAppContext } from '../../kit/index.ts';
import { AskedTab } from '../../shell/index.ts';
import './holdback.css';
import { HoldbackOverview } from './overview/index.tsx';
import { ProgressiveReleaseCalculator } from './progressive-release.tsx';
import { LienHoldbackReleaseTracker } from './release-tracker.tsx';
import { holdbackTerms } from './rules.ts';

const line = (project?: Project) => `${project?.name} · ${holdbackTerms(project, appContext().settings).rule.legislation}`;

const tabs = [
  { title: 'Holdback Overview', Component: HoldbackOverview },
  { title: 'Release Tracker', Component: LienHoldbackReleaseTracker },
];
const progressive = { title: 'CCDC 2025 Progressive', Component: ProgressiveReleaseCalculator, badge: <Badge tone="blue">New</Badge> };

const Canadian = recordScreen({ title: 'Holdback', line, Above: AskedTab, tabs: [...tabs, progressive] });
const American = recordScreen({ title: 'Retainage', line, Above: AskedTab, tabs });

export default function Holdback() {
  const { project, settings } = useAppContext();
  const Screen = holdbackTerms(project, settings).isUS ? American : Canadian;
  return <div className="holdback">{project && <Screen key={project.id} />}</div>;
}
