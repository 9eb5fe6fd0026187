import { choices } from '../../kit/index.ts';

/** The built-in roles of this computer's accounts, by their code. */
export const LOCAL_ROLES = choices({
  admin: ['Administrator', 'purple'],
  estimator: ['Estimator', 'blue'],
  pm: ['Project Manager', 'green'],
  field: ['Field / Site Supervisor', 'yellow'],
  accountant: ['Accountant', 'red'],
  viewer: ['Viewer (Read-Only)', 'gray'],
});

const REFUSALS: Record<string, string> = {
  USERNAME_TAKEN: 'That username is already in use.',
  INVALID_USERNAME: 'Username must be at least 2 characters.',
  INVALID_DISPLAY_NAME: 'Display name must be at least 2 characters.',
  CANNOT_DEACTIVATE_BUILTIN: 'The built-in administrator cannot be deactivated.',
  CANNOT_CHANGE_BUILTIN_ROLE: "The built-in administrator's role cannot be changed.",
  CANNOT_DEACTIVATE_SELF: 'You cannot deactivate your own account.',
  CANNOT_CHANGE_OWN_ROLE: 'You cannot change your own role.',
};

export const refusalText = (code: string): string => (Object.hasOwn(REFUSALS, code) ? REFUSALS[code]! : code);
