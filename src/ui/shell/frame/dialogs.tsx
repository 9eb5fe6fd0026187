import { LegalDocViewer } from '../../kit/controls/legal.tsx';
import { Modal } from '../../kit/dialogs/overlay.tsx';
import { AttachmentsPanel } from '../../kit/files/attachments.tsx';
import type { WindowDialog } from '../navigation/state.ts';
import { useProjects } from '../session/projects.tsx';
import { SystemDiagnostics } from '../system/system-diagnostics.tsx';

export default function ShellDialog({ of: dialog, onClose }: { of: Exclude<WindowDialog, 'shortcuts'>; onClose: () => void }) {
  if (dialog === 'diagnostics') return <SystemDiagnostics onClose={onClose} />;
  if (dialog === 'project-documents') return <ProjectDocuments onClose={onClose} />;
  return <LegalDocViewer open doc={dialog} title={dialog === 'EULA' ? 'End-User License Agreement' : undefined} onClose={onClose} />;
}

function ProjectDocuments({ onClose }: { onClose: () => void }) {
  const { activeProject } = useProjects();
  if (!activeProject) return null;
  return (
    <Modal size="lg" title={`Project Documents — ${activeProject.name}`} onClose={onClose} footer={<CloseButton onClose={onClose} />}>
      <AttachmentsPanel
        kind="project"
        parentId={activeProject.id}
        title="Drawings, specs, RFP, addenda, photos, contracts"
        emptyHint="Drop any project file here. Same files visible from Project Setup, Estimating, and Document Hub."
        moduleRef="TitleBar"
      />
    </Modal>
  );
}

const CloseButton = ({ onClose }: { onClose: () => void }) => (
  <button type="button" className="button" onClick={onClose}>
    Close
  </button>
);
