import { Calculator, CalendarRange, CircleDollarSign, GitPullRequestArrow, type LucideIcon } from 'lucide-react';
import type { Project } from '../../../contract/projects.ts';
import { Modal } from '../../kit/index.ts';
import { type ModuleId, type ModuleRequest, openModule, selectProject } from '../../shell/index.ts';

interface Step {
  label: string;
  about: string;
  Icon: LucideIcon;
  module: ModuleId;
  request?: ModuleRequest;
}

const STEPS: Step[] = [
  {
    label: 'Estimating',
    about: 'Build the estimate & proposal',
    Icon: Calculator,
    module: 'estimating',
    request: { action: 'new-estimate' },
  },
  { label: 'Cost Control', about: 'Set up the budget & forecast', Icon: CircleDollarSign, module: 'cost-control' },
  { label: 'Schedule', about: 'Plan the project timeline', Icon: CalendarRange, module: 'schedule' },
  { label: 'Change Orders', about: 'Track changes & variations', Icon: GitPullRequestArrow, module: 'changes' },
];

/** Offers the next steps for a newly created project. */
export function NextStep({ project, onClose }: { project: Project; onClose: () => void }) {
  const go = async ({ module, request }: Step) => {
    onClose();
    if (await selectProject(project)) openModule(module, request);
  };
  return (
    <Modal
      size="sm"
      title={`"${project.name}" created`}
      onClose={onClose}
      disableBackdropClose={false}
      footer={
        <button type="button" className="button" onClick={onClose}>
          Stay on Projects
        </button>
      }
    >
      <div className="stack">
        <p>Where would you like to start?</p>
        {STEPS.map(step => (
          <button key={step.module} type="button" className="card tile" onClick={() => go(step)}>
            <step.Icon aria-hidden="true" />
            <strong>{step.label}</strong>
            <span className="quiet">{step.about}</span>
          </button>
        ))}
      </div>
    </Modal>
  );
}
