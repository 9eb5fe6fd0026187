export const SHORTEST_PASSWORD = 8;

export const isEmail = (text: string): boolean => /^[^\s@]+@[^\s@]+\.[^\s@]+$/.test(text);

/** The name that an administrator gets who chooses none. */
export const usernameFrom = (email: string): string =>
  email
    .trim()
    .split('@')[0]!
    .replace(/[^A-Za-z0-9._-]/g, '') || 'admin';

export interface FirstAdministrator {
  name: string;
  email: string;
  username: string;
  password: string;
  repeated: string;
}

/** What keeps the first administrator from being created: a code or a text; nothing when all is well. */
export function setupProblem({ name, email, username, password, repeated }: FirstAdministrator): string | undefined {
  if (!name.trim()) return 'INVALID_DISPLAY_NAME';
  if (!isEmail(email.trim())) return 'INVALID_EMAIL';
  if ((username.trim() || usernameFrom(email)).length < 2) return 'INVALID_USERNAME';
  return newPasswordProblem(password, repeated);
}

export function newPasswordProblem(password: string, repeated: string): string | undefined {
  if (password.length < SHORTEST_PASSWORD) return 'PASSWORD_TOO_SHORT';
  return password === repeated ? undefined : 'Passwords do not match';
}
