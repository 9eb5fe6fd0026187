import { ChevronDown, Info, Save } from 'lucide-react';
import { type ComponentType, type ReactNode, useMemo } from 'react';
import { Card } from '../controls/cards.tsx';
import { type Settings, useAppContext } from '../data/app-context.ts';
import { ActionButton } from '../dialogs/act.tsx';
import type { Field } from '../form/fields.tsx';
import { type Check, Fields, type Form, useForm } from '../form/form.tsx';

type Stored = Settings & { id: number };
type Keys = Record<string, string | number | null | undefined>;

export interface SettingsLook {
  title?: string;
  fields: Field<Keys>[];
  /** Shown while nothing is stored. */
  empty?: Keys;
  /** Takes effect when chosen. */
  now?: Record<string, (value: never) => unknown>;
  /** Kept on this computer only. */
  unsent?: string[];
  help?: { title: string; text: ReactNode };
  checks?: Check<Keys, unknown>[];
  /** Tests such as "Send test e-mail", with the values as typed. */
  buttons?: { label: string; icon?: ReactNode; run: (draft: Keys) => unknown }[];
  below?: () => ReactNode;
}

/** One tab of the settings. Save sends the keys that were changed here and no others. */
export const settingsForm = (title: string, options: SettingsLook): ComponentType & { title: string } =>
  Object.assign(() => <SettingsPart {...options} title={title} />, { title });

function SettingsPart({ title, fields, empty, now = {}, unsent = [], help, checks, buttons = [], below }: SettingsLook) {
  const { settings, saveSettings, mayWrite } = useAppContext();
  const stored = useMemo(() => {
    const present = Object.entries(settings).filter(([, value]) => value !== null && value !== undefined && value !== '');
    return { ...empty, ...Object.fromEntries(present), id: 1 } as Stored;
  }, [settings, empty]);
  const form = useForm<Stored>(stored, {
    fields: fields as unknown as Field<Stored>[],
    checks: checks as Check<Stored, unknown>[] | undefined,
    async save(changes) {
      const sent = Object.fromEntries(Object.entries(changes).filter(([key]) => !unsent.includes(key)));
      if (Object.keys(sent).length === 0) return { ok: true, value: { id: 1 } };
      const outcome = await saveSettings(sent);
      return outcome.ok ? { ok: true, value: { id: 1 } } : outcome;
    },
  });
  const acting: Form<Stored> = {
    ...form,
    set(changes) {
      form.set(changes);
      for (const [key, value] of Object.entries(changes)) (now[key] as ((value: unknown) => unknown) | undefined)?.(value);
    },
  };
  return (
    <Card title={title}>
      <div className="stack">
        {help && <SettingsHelpBox title={help.title}>{help.text}</SettingsHelpBox>}
        <Fields form={acting} of={fields as unknown as Field<Stored>[]} />
        <div className="line">
          <ActionButton
            tone="main"
            icon={<Save />}
            label="Save"
            busyLabel="Saving…"
            disabled={!mayWrite || !form.changed}
            run={() => form.save({ stay: true })}
          />
          {buttons.map(({ label, icon, run }) => (
            <ActionButton key={label} label={label} icon={icon} run={() => run(form.draft)} />
          ))}
        </div>
        {below?.()}
      </div>
    </Card>
  );
}

/** Explains a section to whoever wants to know. */
export const SettingsHelpBox = ({ title, defaultOpen, children }: { title: string; defaultOpen?: boolean; children: ReactNode }) => (
  <details className="help tone-blue" open={defaultOpen}>
    <summary>
      <Info aria-hidden="true" />
      <strong>{title}</strong>
      <ChevronDown aria-hidden="true" />
    </summary>
    <div className="stack">{children}</div>
  </details>
);
