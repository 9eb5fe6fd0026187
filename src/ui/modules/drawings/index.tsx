import { useContext, useState } from 'react';
import { ModuleVisible, Tabs, useAppContext } from '../../kit/index.ts';
import { DrawingRegister } from './register/drawing-register.tsx';
import { Takeoff } from './takeoff/screen.tsx';
import './drawings.css';

const VIEWS = [{ title: 'Drawing Sets' }, { title: 'Takeoff' }];

export default function Drawings() {
  const { project } = useAppContext();
  const isVisible = useContext(ModuleVisible);
  const [isTakeoff, setIsTakeoff] = useState(false);
  // Once opened, the takeoff stays behind the other tab with its undo history and the shape in progress.
  const [hasTakeoff, setHasTakeoff] = useState(false);
  const show = (title: string) => {
    setIsTakeoff(title === 'Takeoff');
    if (title === 'Takeoff') setHasTakeoff(true);
  };
  return (
    <div className="drawings">
      <Tabs of={VIEWS} value={VIEWS[Number(isTakeoff)]!.title} onChange={show} />
      <div className="drawings-view" hidden={isTakeoff}>
        <ModuleVisible value={isVisible && !isTakeoff}>
          {project && <DrawingRegister key={project.id} project={project.id} />}
        </ModuleVisible>
      </div>
      <div className="drawings-view" hidden={!isTakeoff}>
        <ModuleVisible value={isVisible && isTakeoff}>{hasTakeoff && <Takeoff />}</ModuleVisible>
      </div>
    </div>
  );
}

/** What the pop-out window shows. */
export const TakeoffScreen = () => (
  <div className="drawings">
    <Takeoff isPopOut />
  </div>
);
