import { Keyboard } from 'lucide-react';
import { Fragment, useContext, useEffect } from 'react';
import { ModuleVisible } from '../../kit/data/app-context.ts';
import { isTyping, keyName, onUnhandledKey } from '../../kit/dialogs/keys.ts';
import { Modal } from '../../kit/dialogs/overlay.tsx';
import { reloadApp } from '../system/reload.ts';
import { type Command, perform, printView } from './commands.ts';
import { type Shortcut, shortcutTable } from './shortcuts.ts';
import { closeDialog, useWindowState } from './state.ts';

const commandsByKey = new Map<string, Command & { always?: true }>([
  ...shortcutTable.filter(row => row.module || row.run).map(row => [row.keys.join('+'), row] as const),
  // These appear in the menus. The browser's defaults would print the whole window, and reload without asking.
  ['Ctrl+P', { label: 'Print Current Page', run: printView, always: true }],
  ['F5', { label: 'Refresh App', run: reloadApp, always: true }],
]);

function press(event: KeyboardEvent): void {
  const shortcut = commandsByKey.get(keyName(event));
  if (!shortcut || (!shortcut.always && isTyping(event.target))) return;
  event.preventDefault();
  perform(shortcut);
}

/** Handles the global shortcuts, and lists them on "?". */
export function KeyboardShortcuts() {
  const open = useWindowState(state => state.dialog === 'shortcuts');
  const shown = useContext(ModuleVisible);
  useEffect(() => (shown ? onUnhandledKey(press) : undefined), [shown]);
  return (
    <Modal
      isOpen={open}
      onClose={closeDialog}
      disableBackdropClose={false}
      title={
        <>
          <Keyboard /> Keyboard Shortcuts
        </>
      }
    >
      <div className="shortcut-groups">
        {[...new Set(shortcutTable.map(row => row.group))].map(group => (
          <section key={group}>
            <h3>{group}</h3>
            {shortcutTable
              .filter(row => row.group === group)
              .map(row => (
                <ShortcutRow key={row.keys.join()} row={row} />
              ))}
          </section>
        ))}
      </div>
      <p className="quiet">
        Press <kbd>?</kbd> or <KeyCombo keys={['Ctrl', '/']} /> at any time to toggle this panel.
      </p>
    </Modal>
  );
}

const ShortcutRow = ({ row }: { row: Shortcut }) => (
  <div className="shortcut">
    <span>{row.label}</span>
    <KeyCombo keys={row.keys} />
  </div>
);

const KeyCombo = ({ keys }: { keys: string[] }) => (
  <span className="key-combo">
    {keys.map((key, index) => (
      <Fragment key={key}>
        {index > 0 && '+'}
        <kbd>{key}</kbd>
      </Fragment>
    ))}
  </span>
);
