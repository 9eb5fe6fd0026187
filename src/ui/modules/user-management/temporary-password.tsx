import { Copy } from 'lucide-react';
import { ActionButton, Banner, copyToClipboard, Modal, ModuleVisible, showDialog, toast } from '../../kit/index.ts';

async function copy(password: string): Promise<void> {
  if (await copyToClipboard(password)) toast.success('Copied to clipboard');
  else toast.error('Clipboard access denied');
}

/** Shows a temporary password, once. It stays above the sign-in screen, which appears when administrators reset their own password. */
export const showTemporaryPassword = (password: string, username: string, title: string) =>
  showDialog(close => (
    <ModuleVisible value>
      <Modal
        size="sm"
        title={title}
        onClose={close}
        footer={
          <button type="button" className="button main" onClick={() => close()}>
            Done
          </button>
        }
      >
        <div className="stack">
          <Banner tone="yellow">
            <p>
              <strong>Copy this password now.</strong> You won't see it again. Give it to the user — they'll be required to set a new
              password on their first sign-in.
            </p>
          </Banner>
          <p>
            Username: <b>{username}</b>
          </p>
          <div className="secret">
            <code>{password}</code>
            <ActionButton iconOnly label="Copy to clipboard" icon={<Copy />} run={() => copy(password)} />
          </div>
        </div>
      </Modal>
    </ModuleVisible>
  ));
