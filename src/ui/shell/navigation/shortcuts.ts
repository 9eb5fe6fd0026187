import { backUp, type Command, newProject, tellSaved } from './commands.ts';
import type { ModuleId } from './registry.ts';
import { openDialog, openSearch, toggleDialog } from './state.ts';

/** A row of the shortcut help. Without `module` or `run` it only documents a key that a screen handles itself. */
export interface Shortcut extends Command {
  group: string;
  keys: string[];
  /** Also active while the user is typing. */
  always?: true;
}

const rows = (group: string, list: Omit<Shortcut, 'group'>[]): Shortcut[] => list.map(row => ({ group, ...row }));
const goTo = (letter: string, label: string, module: ModuleId) => ({ keys: ['Ctrl', 'Shift', letter], label, module });

export const shortcutTable: Shortcut[] = [
  ...rows('General', [
    { keys: ['Ctrl', 'K'], label: 'Global search', run: openSearch, always: true },
    { keys: ['Ctrl', 'S'], label: 'Save (in editor)', run: () => tellSaved('All changes are auto-saved to database', 2000), always: true },
    { keys: ['Ctrl', 'B'], label: 'Backup now', run: () => backUp('Backup complete') },
    { keys: ['Ctrl', ','], label: 'Settings', module: 'settings' },
    { keys: ['Alt', 'D'], label: 'System Diagnostics', run: () => openDialog('diagnostics') },
    { keys: ['?'], label: 'Show this help', run: () => toggleDialog('shortcuts') },
    { keys: ['Ctrl', '/'], label: 'Show this help', run: () => toggleDialog('shortcuts') },
    { keys: ['Esc'], label: 'Close modal / dialog' },
  ]),
  ...rows('Navigation', [
    { ...goTo('N', 'New project', 'project-setup'), request: newProject.request },
    goTo('D', 'Dashboard', 'landing'),
    goTo('E', 'Estimating', 'estimating'),
    goTo('A', 'AR — Billing', 'ar'),
    goTo('P', 'AP — Payables', 'ap'),
    goTo('C', 'Cost Control', 'cost-control'),
    goTo('S', 'Schedule', 'schedule'),
    goTo('B', 'Bid Management', 'bid-management'),
    goTo('T', 'Audit Trail', 'audit-trail'),
  ]),
  ...rows('Estimating', [
    { keys: ['Ctrl', 'D'], label: 'Duplicate row (in row)' },
    { keys: ['Alt', '↑/↓'], label: 'Move row up/down' },
    { keys: ['Tab'], label: 'Next cell' },
    { keys: ['Shift', 'Tab'], label: 'Previous cell' },
    { keys: ['Enter'], label: 'Commit cell + move down' },
  ]),
  ...rows('Excel Sheet', [
    { keys: ['F2'], label: 'Edit active cell' },
    { keys: ['Shift', 'Click'], label: 'Mark range' },
    { keys: ['Del'], label: 'Clear cell' },
  ]),
];
