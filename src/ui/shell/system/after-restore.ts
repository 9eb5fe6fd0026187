import { useEffect } from 'react';
import { onNotice, stopCalls } from '../../api.ts';
import { stored } from '../../kit/data/stored.ts';
import { toast } from '../../kit/dialogs/toast.tsx';
import { letGo } from '../../kit/dialogs/unsaved.ts';

const JUST_RESTORED = 'hbk:just-restored';
const SESSION = { session: true };

function reloadWithoutAsking(): void {
  stopCalls();
  stored.set(JUST_RESTORED, true, SESSION);
  letGo();
  location.reload();
}

/** A restore reloads every window and drops unsaved input. The toast follows the reload, which would wipe it out. */
export function ReloadAfterRestore() {
  useEffect(() => {
    if (stored.get(JUST_RESTORED, false, SESSION)) toast.success('Backup restored — please restart the app', { duration: 8000 });
    stored.set(JUST_RESTORED, undefined, SESSION);
    return onNotice('data:restored', reloadWithoutAsking);
  }, []);
  return null;
}
