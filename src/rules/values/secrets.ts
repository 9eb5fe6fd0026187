/** Stands for a stored secret in a window; coming back in a save it leaves the secret as it is. */
export const SECRET_MASK = '********';
