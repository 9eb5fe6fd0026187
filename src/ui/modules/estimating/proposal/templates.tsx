/** The company's own proposals for a scope, kept to start later ones from. */
import { useRef, useState } from 'react';
import { plainDate, storedMoment } from '../../../../rules/values/dates.ts';
import type { Row } from '../../../../schema/tables.ts';
import { api } from '../../../api.ts';
import {
  ActionButton,
  act,
  Badge,
  Banner,
  type Field,
  Fields,
  FormDialog,
  FormField,
  Input,
  Modal,
  sanitizeDocument,
  showDialog,
  text,
  toast,
  useForm,
  useMayWrite,
  useRead,
} from '../../../kit/index.ts';

type Template = Row<'proposal_templates'>;

const FIELDS: Field<Template>[] = [
  text('scope', 'Scope', {
    placeholder: 'e.g. EIFS, Plumbing, Electrical',
    hint: 'Used to find this template when you create a new proposal for the same scope.',
  }),
  text('name', 'Template name', { placeholder: 'e.g. EIFS — Standard' }),
];

function SaveTemplateDialog({ start, close }: { start: Partial<Template>; close: () => void }) {
  const form = useForm<Template>(start, {
    fields: FIELDS,
    checks: [[({ scope, name }) => scope?.trim() && name?.trim(), 'Enter a scope and a template name']],
    save: template =>
      act(() => api.saveProposalTemplate(template), {
        done: `Template saved — "${template.name}" for ${template.scope}`,
        failed: 'Could not save template',
      }),
    closed: close,
  });
  return (
    <FormDialog form={form} size="sm" title="Save as Template" saveLabel="Save Template" saveDisabled={form.problems.length > 0}>
      <Fields form={form} of={FIELDS} />
    </FormDialog>
  );
}

export async function saveAsTemplate(html: string, suggested: { scope: string; name: string }): Promise<void> {
  const { body } = new DOMParser().parseFromString(html, 'text/html');
  if (!body.textContent.trim() && !body.querySelector('img')) return toast.error('Nothing to save — render the proposal first');
  await showDialog(close => <SaveTemplateDialog start={{ ...suggested, html, is_default: 0 }} close={close} />);
}

const deleteTemplate = ({ id, name }: Template) =>
  act(() => api.deleteProposalTemplate(id), {
    ask: { title: `Delete template "${name}"?`, confirmLabel: 'Delete', danger: true },
    done: 'Template deleted',
    failed: 'Delete failed',
  });

function TemplateList({ close }: { close: (template?: Template) => void }) {
  const [scope, setScope] = useState('');
  const { data, error } = useRead(api.listProposalTemplates, scope);
  // The rows of the last filter stay until the next are there, so that the dialog does not jump with every letter.
  const templates = useRef(data);
  templates.current = data ?? templates.current;
  const mayWrite = useMayWrite();
  return (
    <Modal title="Load proposal template" onClose={() => close()} disableBackdropClose={false}>
      <div className="proposal-dialog stack">
        <FormField label="Scope filter">
          <Input placeholder="EIFS, Plumbing, … (blank = all)" value={scope} onChange={event => setScope(event.target.value)} />
        </FormField>
        {error !== undefined && <Banner tone="red">Could not load templates</Banner>}
        <div className="rows">
          {templates.current?.length === 0 && (
            <p className="quiet">
              <span>
                No templates yet. Edit a proposal you like, then click <b>Save as Template</b>.
              </span>
            </p>
          )}
          {templates.current?.map(template => (
            <div key={template.id}>
              <div className="grow">
                <strong>{template.name}</strong> {template.is_default ? <Badge tone="green">DEFAULT</Badge> : null}
                <div className="quiet small">
                  Scope: {template.scope}
                  {template.updated_at && ` · updated ${plainDate(storedMoment(template.updated_at))}`}
                </div>
              </div>
              <ActionButton label="Load" run={() => (template.html ? close(template) : toast.error('Template has no content'))} />
              {mayWrite && <ActionButton tone="danger" label="Delete" hint="Delete this template" run={() => deleteTemplate(template)} />}
            </div>
          ))}
        </div>
        <p className="quiet small">
          Tip: upload your company's existing Word proposal with the Upload Word button to start from your real letterhead.
        </p>
      </div>
    </Modal>
  );
}

/** In the style sheet of a proposal: the project, number and date in the margins of its pages. */
const RUNNING_HEADS = /^@page \{ @[^\n]*$/m;

/** Takes title and running heads, which the user can neither see nor edit here, from the open proposal instead of an earlier job. */
function withHeadsOf(open: string, template: string): string {
  const [own, loaded] = [open, template].map(text => new DOMParser().parseFromString(text, 'text/html')) as [Document, Document];
  const [heads = ''] = RUNNING_HEADS.exec(own.head.textContent) ?? [];
  loaded.title = own.title;
  for (const sheet of loaded.querySelectorAll('style')) sheet.textContent = sheet.textContent.replace(RUNNING_HEADS, () => heads);
  return `<!DOCTYPE html>\n${loaded.documentElement.outerHTML}`;
}

/** The document of the template that the user picks, for the open proposal; nothing when the list was closed. */
export async function loadTemplate(open: string): Promise<string | undefined> {
  const template = await showDialog<Template>(close => <TemplateList close={close} />);
  if (!template) return undefined;
  toast.success(`Loaded "${template.name}"`);
  return withHeadsOf(open, sanitizeDocument(template.html));
}
