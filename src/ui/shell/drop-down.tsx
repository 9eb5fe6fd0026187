import { type KeyboardEvent, type ReactNode, useRef, useState } from 'react';
import { Popover } from '../kit/overlay.tsx';

/** Arrow keys walk through the entries of an open menu. */
export function walkMenu(event: KeyboardEvent<HTMLElement>): void {
  const steps: Record<string, number> = { ArrowDown: 1, ArrowUp: -1, Home: 0, End: 0 };
  if (!(event.key in steps)) return;
  const entries = [...event.currentTarget.querySelectorAll<HTMLElement>('[role=menuitem]')];
  const at = entries.indexOf(document.activeElement as HTMLElement);
  const next = { Home: 0, End: -1 }[event.key] ?? (at + steps[event.key]! + entries.length) % entries.length;
  entries.at(at < 0 && event.key === 'ArrowUp' ? -1 : next)?.focus();
  event.preventDefault();
}

interface DropDownProps {
  /** Name of the button and of its menu. */
  label: string;
  title?: string;
  className: string;
  face: ReactNode;
  children: (close: () => void) => ReactNode;
}

/** A button with a panel under it. */
export function DropDown({ label, title, className, face, children, ...rest }: DropDownProps & Record<`data-${string}`, string>) {
  const [open, setOpen] = useState(false);
  const button = useRef<HTMLButtonElement>(null);
  const close = () => {
    setOpen(false);
    button.current?.focus();
  };
  return (
    <>
      <button
        ref={button}
        type="button"
        className={className}
        title={title}
        aria-label={label}
        aria-haspopup="menu"
        aria-expanded={open}
        onClick={() => setOpen(!open)}
        {...rest}
      >
        {face}
      </button>
      {open && (
        <Popover anchor={button.current} onClose={close} className={`${className}-menu`}>
          {children(close)}
        </Popover>
      )}
    </>
  );
}
