import { type KeyboardEvent, type ReactNode, useRef, useState } from 'react';
import { isTyping, Popover } from '../../kit/dialogs/overlay.tsx';
import { type Command, isAvailable, perform } from '../navigation/commands.ts';

/** An entry of a menu. `hint` names the key that does the same, `line` says more about it. */
export type MenuItem = Command & { hint?: string; line?: string; danger?: true };
/** Null is a line between two groups. */
export type MenuItems = readonly (MenuItem | null)[];

/** Without entries that are not built yet, nor lines that then part nothing. */
function shownItems(items: MenuItems): MenuItems {
  const available = items.filter(item => !item || isAvailable(item));
  return available.filter((item, at) => item || (at > 0 && available[at - 1] && available.slice(at).some(Boolean)));
}

/** Arrow keys walk through the entries of an open menu, and into them from a search field. */
export function walkMenu(event: KeyboardEvent<HTMLElement>): void {
  const entries = [...event.currentTarget.querySelectorAll<HTMLElement>('[role=menuitem]')];
  const at = entries.indexOf(document.activeElement as HTMLElement);
  const places: Record<string, number> = {
    ArrowDown: at + 1,
    ArrowUp: at < 1 ? -1 : at - 1,
    ...(!isTyping(event.target) && { Home: 0, End: -1 }),
  };
  const place = places[event.key];
  if (place === undefined) return;
  entries.at(place % entries.length)?.focus();
  event.preventDefault();
}

/** The entries of an open menu. The first one has the focus. */
export const MenuEntries = ({ of: items, label, close }: { of: MenuItems; label: string; close: () => void }) => (
  <div role="menu" aria-label={label} tabIndex={-1} onKeyDown={walkMenu}>
    {shownItems(items).map((item, at) =>
      item ? (
        <button
          key={item.label}
          type="button"
          role="menuitem"
          className={item.danger && 'danger'}
          autoFocus={at === 0}
          onClick={() => {
            close();
            perform(item);
          }}
        >
          {item.label}
          {item.line && <small>{item.line}</small>}
          {item.hint && <kbd>{item.hint}</kbd>}
        </button>
      ) : (
        <hr key={at} />
      ),
    )}
  </div>
);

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
