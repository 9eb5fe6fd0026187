import { createContext, type ReactNode, useContext, useEffect, useLayoutEffect, useMemo, useRef } from 'react';
import { create } from 'zustand';
import type { ProjectFields } from '../../../contract/projects.ts';
import { api } from '../../api.ts';
import { type Project, setAppContext } from '../../kit/data/app-context.ts';
import type { Outcome } from '../../kit/data/outcome.ts';
import { readWorkOfOthers, useRead } from '../../kit/data/read.ts';
import { stored } from '../../kit/data/stored.ts';
import { act } from '../../kit/dialogs/act.tsx';
import { toast } from '../../kit/dialogs/toast.tsx';
import { hasUnsaved, mayLeaveProject } from '../../kit/dialogs/unsaved.ts';
import { seedDemoBidsOnce } from '../first-use/demo-bids.ts';
import { sendEvent } from '../navigation/events.ts';
import { useWindowState } from '../navigation/state.ts';

const LAST_PROJECT = 'hbk:last-project-id';

const lastProject = () => {
  const id = Number(stored.get<unknown>(LAST_PROJECT, undefined));
  return Number.isInteger(id) && id > 0 ? id : undefined;
};

interface Selected {
  id?: number;
  /** A project requested from outside, such as by a desktop shortcut; selected once it is found. */
  named?: number;
}
const useSelected = create<Selected>(() => ({ id: lastProject() }));

/** Makes a project the one whose data the modules show. It asks first while something typed is not saved. */
export async function selectProject(project: Pick<Project, 'id'> | null): Promise<boolean> {
  const id = project?.id;
  const goes = id === useSelected.getState().id || (await mayLeaveProject());
  useSelected.setState(goes ? { id, named: undefined } : { named: undefined });
  if (goes) {
    stored.set(LAST_PROJECT, id);
    void readWorkOfOthers();
  }
  return goes;
}

export const selectedProject = () => useSelected.getState().id;

export async function createProject(fields: ProjectFields): Promise<Outcome<Project>> {
  return act(() => api.createProject(fields), { done: 'Project created', failed: 'Failed to create project' });
}

export async function updateProject(id: number, changes: ProjectFields): Promise<Outcome<Project>> {
  const outcome = await act(() => api.updateProject(id, changes), { done: 'Project updated', failed: 'Failed to update project' });
  if (outcome.ok) sendEvent('hbk:project-updated', { projectId: id });
  return outcome;
}

export async function deleteProject(id: number): Promise<Outcome<unknown>> {
  const outcome = await act(() => api.deleteProject(id), { done: 'Project deleted', failed: 'Failed to delete project' });
  if (outcome.ok && useSelected.getState().id === id) {
    stored.set(LAST_PROJECT, undefined);
    useSelected.setState({ id: undefined });
  }
  return outcome;
}

interface Projects {
  /** Most recently updated first; at most 500. */
  projects: Project[];
  loading: boolean;
  /** The load error; previously loaded projects are kept. */
  error?: string;
  /** The project whose data the modules show. */
  activeProject: Project | null;
  selectProject: typeof selectProject;
  createProject: typeof createProject;
  updateProject: typeof updateProject;
  deleteProject: typeof deleteProject;
}

const ProjectContext = createContext<Projects | null>(null);

export function useProjects(): Projects {
  const projects = useContext(ProjectContext);
  if (!projects) throw new Error('useProjects must be used within ProjectProvider');
  return projects;
}

/** Called once at startup, so that a project requested before sign-in is not lost. */
export const followNamedProjects = () => api.onOpenProject(named => useSelected.setState({ named }));

const NONE: Project[] = [];

/** Seeds the sample bids first, if that is still due. */
async function readProjects() {
  await seedDemoBidsOnce();
  return api.getProjects();
}

export function ProjectProvider({ children }: { children: ReactNode }) {
  const { data: projects, loading, error } = useRead(readProjects);
  const { id, named } = useSelected();
  // Read separately, so that the active project does not wait for a long list.
  const { data: read } = useRead(api.getProject, id);
  const found = (id && (read ?? projects?.find(project => project.id === id))) || null;
  // Deleted on another computer, it stays until what is being typed for it can be noted, and goes with the next module.
  useWindowState(state => state.activeModule);
  const last = useRef(found);
  const activeProject = found ?? (last.current?.id === id && hasUnsaved() ? last.current : null);
  last.current = activeProject;

  useEffect(() => {
    if (error) toast.error(error);
  }, [error]);
  const { data: asked } = useRead(api.getProject, named);
  useEffect(() => {
    if (asked) selectProject(asked);
  }, [asked]);
  useLayoutEffect(() => setAppContext({ project: activeProject ?? undefined }), [activeProject]);

  const value = useMemo<Projects>(
    () => ({ projects: projects ?? NONE, loading, error, activeProject, selectProject, createProject, updateProject, deleteProject }),
    [projects, loading, error, activeProject],
  );
  return <ProjectContext value={value}>{children}</ProjectContext>;
}
