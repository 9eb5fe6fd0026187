import { useContext, useEffect, useEffectEvent, useRef, useState } from 'react';
import { ModuleVisible, type Project } from '../../kit/index.ts';
import { useModuleRequest, useProjects } from '../../shell/index.ts';
import { EstimateComparison } from './comparison.tsx';
import { type EditorRequest, EstimateEditor, type MayLeaveRef } from './editor.tsx';
import { EstimateHistory } from './history.tsx';
import { ProjectPicker } from './project-picker.tsx';
import './estimating.css';

/** `opening` is the editor's React key. Without it, a second new estimate would reuse the editor of the first. */
type Screen = 'history' | 'comparison' | (EditorRequest & { opening: number });

function ProjectEstimates({ project }: { project: Project }) {
  const [screen, setScreen] = useState<Screen>('history');
  const mayLeaveEditor: MayLeaveRef = useRef(null);
  const openings = useRef(0);
  const wanted = useRef<Screen>(screen);

  /** If several requests arrive while the editor asks about unsaved changes, the last one wins. */
  async function show(next: Screen) {
    wanted.current = next;
    if ((await mayLeaveEditor.current?.()) !== false) setScreen(wanted.current);
  }
  const openEditor = (request: EditorRequest) => show({ ...request, opening: ++openings.current });

  // Coming back from another module shows the history.
  const isVisible = useContext(ModuleVisible);
  const showHistory = useEffectEvent(() => show('history'));
  useEffect(() => {
    if (isVisible) showHistory();
  }, [isVisible]);
  useModuleRequest(request => {
    if (request.action === 'new-estimate') openEditor({});
  });

  if (screen === 'history') return <EstimateHistory project={project} onOpen={openEditor} onCompare={() => show('comparison')} />;
  if (screen === 'comparison') return <EstimateComparison projectId={project.id} onClose={() => show('history')} />;
  return (
    <EstimateEditor key={screen.opening} project={project} request={screen} mayLeaveRef={mayLeaveEditor} onBack={() => show('history')} />
  );
}

export default function EstimatingModule() {
  const { activeProject } = useProjects();
  return (
    <div className="estimating">
      {activeProject ? <ProjectEstimates key={activeProject.id} project={activeProject} /> : <ProjectPicker />}
    </div>
  );
}
