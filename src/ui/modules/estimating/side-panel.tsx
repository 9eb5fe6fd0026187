import { PanelLeftClose, PanelLeftOpen, PanelRightClose, PanelRightOpen } from 'lucide-react';
import type { ReactNode } from 'react';
import { IconButton } from './controls.tsx';
import { useEditor, useEditorState } from './store.ts';

const SIDES = {
  left: { open: 'Open scope / details panel', collapse: 'Collapse scope / details panel', Open: PanelLeftOpen, Collapse: PanelLeftClose },
  right: { open: 'Open templates / library', collapse: 'Collapse templates panel', Open: PanelRightOpen, Collapse: PanelRightClose },
};

interface SidePanelProps {
  side: keyof typeof SIDES;
  /** Further buttons of the collapsed rail, by title. Each opens the panel. */
  rail: Record<string, ReactNode>;
  children: ReactNode;
}

/** A panel beside the worksheet that collapses to a narrow rail. */
export function SidePanel({ side, rail, children }: SidePanelProps) {
  const editor = useEditor();
  const isOpen = useEditorState(state => !state.collapsedPanels[side]);
  const setOpen = (opens: boolean) => editor.setState(state => ({ collapsedPanels: { ...state.collapsedPanels, [side]: !opens } }));
  const { open, collapse, Open, Collapse } = SIDES[side];
  return (
    <aside className={`estimate-side ${side} ${isOpen ? '' : 'collapsed'}`}>
      <IconButton label={isOpen ? collapse : open} onClick={() => setOpen(!isOpen)}>
        {isOpen ? <Collapse /> : <Open />}
      </IconButton>
      {isOpen
        ? children
        : Object.entries(rail).map(([title, icon]) => (
            <IconButton key={title} label={title} onClick={() => setOpen(true)}>
              {icon}
            </IconButton>
          ))}
    </aside>
  );
}
