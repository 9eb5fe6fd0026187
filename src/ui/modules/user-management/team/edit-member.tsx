import type { Id } from '../../../../contract/operation.ts';
import { act, choice, type Field, Fields, FormDialog, own, readAgain, shown, text, useForm } from '../../../kit/index.ts';
import { cloudSession, type TeamMember, usersApi } from '../../../shell/index.ts';
import { ModuleGrid } from './module-grid.tsx';
import type { ModulePermissions } from './permissions.ts';
import { answered, TEAM_ROLE_DESCRIPTIONS, TEAM_ROLES } from './roles.ts';

interface Draft {
  id: Id;
  email: string;
  role: string;
  isActive: boolean;
  permissions: ModulePermissions;
}

const FIELDS: Field<Draft>[] = [
  text('email', 'Email', { locked: () => '' }),
  own<Draft, unknown, boolean>('isActive', 'Account status', ({ value, onChange }) => (
    <label className="line">
      <input type="checkbox" checked={value} onChange={event => onChange(event.target.checked)} />
      {value ? 'Active' : 'Disabled (cannot sign in)'}
    </label>
  )),
  choice('role', 'Role', TEAM_ROLES),
  shown('What the role may do', ({ role = '' }) => TEAM_ROLE_DESCRIPTIONS[role] ?? '—'),
  own<Draft, unknown, ModulePermissions>(
    'permissions',
    'Per-module overrides (advanced)',
    ({ value, onChange }) => (
      <div className="stack">
        <p className="hint">Override role defaults — turn specific modules on or off for this user. Empty means use the role's default.</p>
        <ModuleGrid value={value} onChange={onChange} />
      </div>
    ),
    { wide: true },
  ),
];

export function EditMemberDialog({ member, onClose }: { member: TeamMember; onClose: () => void }) {
  const start: Partial<Draft> = {
    email: member.email,
    role: member.role,
    isActive: Boolean(member.is_active),
    permissions: member.permissions_json ?? {},
  };
  const form = useForm<Draft>(start, {
    fields: FIELDS,
    closed: onClose,
    async save({ role, isActive, permissions }) {
      const changes = { role, isActive, permissions };
      const outcome = await act(() => answered(usersApi.update(cloudSession().accessToken, member.id, changes)), {
        done: 'Member updated',
      });
      if (!outcome.ok) return outcome;
      void readAgain();
      return { ok: true, value: { id: 0 } };
    },
  });
  return (
    <FormDialog form={form} size="md" title={`Edit: ${member.full_name || member.email}`} saveLabel="Save changes">
      <Fields form={form} of={FIELDS} />
    </FormDialog>
  );
}
