import type { KeyboardEvent, ReactNode } from 'react';

interface TabsProps {
  of: readonly { title: string; hint?: string; icon?: ReactNode; badge?: ReactNode }[];
  /** The title of the open tab. */
  value: string | undefined;
  onChange: (title: string) => unknown;
}

function moveWithArrows(event: KeyboardEvent<HTMLElement>): void {
  const step = { ArrowRight: 1, ArrowLeft: -1 }[event.key];
  if (!step) return;
  const all = [...event.currentTarget.querySelectorAll<HTMLElement>('[role=tab]')];
  const next = all.at((all.indexOf(document.activeElement as HTMLElement) + step) % all.length);
  next?.focus();
  next?.click();
}

/** A row of tabs, for a screen that decides by itself what stands under them. */
export const Tabs = ({ of, value, onChange }: TabsProps) => (
  <div className="tabs" role="tablist" onKeyDown={moveWithArrows}>
    {of.map(({ title, hint, icon, badge }) => (
      <button
        key={title}
        type="button"
        role="tab"
        title={hint}
        aria-selected={title === value}
        tabIndex={title === value ? 0 : -1}
        onClick={() => onChange(title)}
      >
        {icon}
        {title}
        {badge}
      </button>
    ))}
  </div>
);
