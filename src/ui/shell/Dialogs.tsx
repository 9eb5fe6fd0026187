import { LegalDocViewer } from '../kit/legal.tsx';
import { SystemDiagnostics } from './SystemDiagnostics.tsx';
import type { WindowDialog } from './state.ts';

export default function Dialogs({ of: dialog, onClose }: { of: Exclude<WindowDialog, 'shortcuts'>; onClose: () => void }) {
  if (dialog === 'diagnostics') return <SystemDiagnostics onClose={onClose} />;
  if (dialog === 'project-documents') return null;
  return <LegalDocViewer open doc={dialog} onClose={onClose} />;
}
