import type { LucideIcon } from 'lucide-react';
import type { ReactNode } from 'react';

interface ToolButtonProps {
  label: string;
  icon: LucideIcon;
  run(): unknown;
  /** The tooltip, where it says more than the label. */
  hint?: string;
  /** Makes it a toggle button. */
  pressed?: boolean;
  disabled?: boolean;
  children?: ReactNode;
}

/** An icon in a toolbar. Unlike an `ActionButton` it is never busy: each of several quick clicks on undo or zoom counts. */
export const ToolButton = ({ label, icon: Icon, run, hint, pressed, disabled, children }: ToolButtonProps) => (
  <button
    type="button"
    className="icon-button tool-button"
    title={hint ?? label}
    aria-label={label}
    aria-pressed={pressed}
    disabled={disabled}
    onClick={() => run()}
  >
    <Icon />
    {children}
  </button>
);
