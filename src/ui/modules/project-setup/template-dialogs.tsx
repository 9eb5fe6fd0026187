import { Trash2 } from 'lucide-react';
import { useState } from 'react';
import type { Project } from '../../../contract/projects.ts';
import { plural } from '../../../rules/values/text.ts';
import { api } from '../../api.ts';
import { ActionButton, act, Banner, EmptyState, FormField, Input, Modal, toast, useBusy, useRead } from '../../kit/index.ts';
import { structureOf, type Template } from './templates.ts';

const about = (template: Template) =>
  [template.trade_type, template.province, plural(structureOf(template).budget.length, 'budget line')].filter(Boolean).join(' · ');

const remove = (template: Template) =>
  act(() => api.deleteTemplate(template.id), {
    ask: { title: 'Delete this template?', message: `"${template.name}" cannot be brought back.`, confirmLabel: 'Delete', danger: true },
    done: `Template "${template.name}" deleted`,
    failed: 'Could not delete the template',
  });

/** The saved templates, to start a project from or to delete. */
export function TemplatePicker({ onClose }: { onClose: (picked?: Template) => void }) {
  const { data: templates, loading, error } = useRead(api.listTemplates);
  return (
    <Modal size="sm" title="Project Templates" onClose={() => onClose()} disableBackdropClose={false}>
      <div className="stack">
        {error !== undefined && (
          <Banner tone="red" role="alert">
            {error || 'Could not load project templates'}
          </Banner>
        )}
        {loading && <p className="quiet">Loading…</p>}
        {templates?.length === 0 && (
          <EmptyState
            title="No templates saved yet"
            message="Save a project as a template to reuse its budget & schedule structure"
            action={<p className="quiet">Edit a project and choose "Save as Template" at the foot of its form.</p>}
          />
        )}
        {templates?.map(template => (
          <div key={template.id} className="card padded line">
            <div className="grow">
              <button type="button" className="link strong" onClick={() => onClose(template)}>
                {template.name}
              </button>
              <p className="quiet small">{about(template)}</p>
              {template.description && <p className="small">{template.description}</p>}
            </div>
            <ActionButton iconOnly tone="danger" label="Delete template" icon={<Trash2 />} run={() => remove(template)} />
            <ActionButton label="Use" run={() => onClose(template)} />
          </div>
        ))}
        <p className="quiet small">Templates copy budget structure, SOV, and schedule phases. Actuals and documents are not copied.</p>
      </div>
    </Modal>
  );
}

/** Saves a project's structure as a template. */
export function SaveTemplate({ project, onClose }: { project: Project; onClose: () => void }) {
  const [name, setName] = useState(`${project.name} Template`);
  const [description, setDescription] = useState('');
  const [save, saving] = useBusy(async () => {
    const named = name.trim();
    if (!named) return void toast.error('Template name required');
    const outcome = await act(
      () => api.saveTemplate({ projectId: project.id, name: named, description: description.trim() || undefined }),
      { done: `Template "${named}" saved`, failed: 'Failed to save template' },
    );
    if (outcome.ok) onClose();
  });
  return (
    <Modal
      size="sm"
      title="Save as Template"
      onClose={onClose}
      onConfirm={save}
      confirmLabel="Save Template"
      confirmDisabled={saving}
      disableBackdropClose={false}
    >
      <div className="stack">
        <p>Saves budget structure ({project.name}), SOV, and schedule phases as a reusable template. No actuals or costs are included.</p>
        <FormField label="Template Name" required>
          <Input value={name} placeholder="e.g. Cladding — Ontario Standard" onChange={event => setName(event.target.value)} />
        </FormField>
        <FormField label="Description (optional)">
          <Input
            value={description}
            placeholder="Brief description of when to use this template"
            onChange={event => setDescription(event.target.value)}
          />
        </FormField>
      </div>
    </Modal>
  );
}
