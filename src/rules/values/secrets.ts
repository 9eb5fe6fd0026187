/** Sent to windows in place of a stored secret. Saving it back leaves the secret unchanged. */
export const SECRET_MASK = '********';
