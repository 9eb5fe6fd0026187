/** Messages for the error codes of the account operations. Unknown codes are shown as they are. */
const REFUSALS: Record<string, string> = {
  INVALID_CREDENTIALS: 'Email/username or password is incorrect.',
  ACCOUNT_DEACTIVATED: 'This account has been deactivated. Contact your administrator.',
  PASSWORD_TOO_SHORT: 'Password must be at least 8 characters.',
  INVALID_USERNAME: 'Username must be at least 2 characters.',
  INVALID_EMAIL: 'Please enter a valid email address.',
  INVALID_DISPLAY_NAME: 'Full name must be at least 2 characters.',
  USERNAME_TAKEN: 'That username is already in use.',
  INVALID_CURRENT_PASSWORD: 'Current password is incorrect.',
  SETUP_ALREADY_COMPLETE: 'Setup already complete — please log in.',
  NOT_AUTHENTICATED: 'Your session has expired. Please sign in again.',
  FORBIDDEN: 'You do not have permission for that action.',
  PASSWORD_MISMATCH: 'The two passwords do not match.',
  ACCOUNT_EXISTS: 'An account with this email already exists on this computer — sign in instead.',
  CLOUD_SESSION_INVALID: 'Your Tessaline sign-in has expired. Restart the app and sign in again.',
  ACCOUNT_CREATE_FAILED: 'Could not create your account. Please try again.',
  NOT_A_MEMBER: 'This email is not part of the company this computer is set up for. Ask your administrator to give you access.',
  INSTALL_NOT_LINKED: 'An administrator needs to sign in on this computer once before team members can join with their email.',
  NO_ACCOUNT: 'No Tessaline account uses this email. Ask your administrator to reset your password.',
  NO_LOCAL_USER: 'No user on this computer has this email. Ask your administrator to reset your password.',
  SERVER_UNREACHABLE: 'Cannot reach the server. Check your internet connection — email reset needs to be online.',
  CLOUD_NOT_CONFIGURED: 'Email reset is not available on this install. Ask your administrator to reset your password.',
  INVALID_CODE: 'That code is wrong or has expired. Check the email or send a new code.',
};

export const refusalText = (code: string): string => (Object.hasOwn(REFUSALS, code) ? REFUSALS[code]! : code);
