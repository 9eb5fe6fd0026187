import { useEffect, useState } from 'react';
import { api, onNotice } from '../../../api.ts';
import { toast } from '../../../kit/index.ts';
import { Start } from './start.tsx';
import { Workspace } from './workspace.tsx';
import './takeoff.css';

async function readTakeoff() {
  const project = await api.tile.getActiveProject();
  const [pages, recents] = await Promise.all([project ? api.tile.listPages(project.key) : [], api.tile.listRecents()]);
  return { project, pages, recents: recents ?? [] };
}

/** The takeoff project that the service holds open, whichever window opened it. It lies outside the company's database. */
function useOpenTakeoff() {
  const [takeoff, setTakeoff] = useState<Awaited<ReturnType<typeof readTakeoff>>>();
  useEffect(() => {
    let latest = 0;
    const read = () => {
      const request = ++latest;
      readTakeoff().then(
        answer => request === latest && setTakeoff(answer),
        (error: Error) => toast.error(error.message),
      );
    };
    read();
    return onNotice('tile:changed', change => change === 'project' && read());
  }, []);
  return takeoff;
}

export function Takeoff({ isPopOut = false }: { isPopOut?: boolean }) {
  const takeoff = useOpenTakeoff();
  if (!takeoff) return null;
  const { project, pages, recents } = takeoff;
  return project ? <Workspace key={project.key} project={project} pages={pages} isPopOut={isPopOut} /> : <Start recents={recents} />;
}
