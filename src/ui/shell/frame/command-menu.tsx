import { Menu, type MenuEntry } from '../../kit/controls/menu.tsx';
import { type Command, isAvailable, perform } from '../navigation/commands.ts';

export type MenuItem = Command & Pick<MenuEntry, 'hint' | 'line' | 'danger'>;
/** Null is a separator. */
export type MenuItems = readonly (MenuItem | null)[];

/** A menu of the shell's commands, without those that are not available. */
export const CommandMenu = ({ of: items, ...rest }: { of: MenuItems; label: string; close: () => void }) => (
  <Menu {...rest} entries={items.map(item => item && isAvailable(item) && { ...item, run: () => perform(item) })} />
);
