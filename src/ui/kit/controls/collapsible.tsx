import { ChevronDown } from 'lucide-react';
import { type ReactNode, useState } from 'react';

interface CollapsibleProps {
  /** What stays in sight; a click on it opens and closes the card. */
  summary: ReactNode;
  /** Buttons at the end of the heading, which do not open the card. */
  actions?: ReactNode;
  defaultOpen?: boolean;
  onToggle?: (open: boolean) => void;
  className?: string;
  children: ReactNode;
}

/** A card that folds up to its heading. Its content exists only while it is open. */
export function Collapsible({ summary, actions, defaultOpen = false, onToggle, className = '', children }: CollapsibleProps) {
  const [open, setOpen] = useState(defaultOpen);
  const toggle = () => {
    setOpen(!open);
    onToggle?.(!open);
  };
  return (
    <section className={`card collapsible ${className}`}>
      <header>
        <button type="button" aria-expanded={open} onClick={toggle}>
          <ChevronDown aria-hidden="true" />
          {summary}
        </button>
        {actions}
      </header>
      {open && <div className="collapsible-body">{children}</div>}
    </section>
  );
}
