/** The program cannot start for a reason that the user can understand: it is told in this text, without a stack. */
export class CannotStart extends Error {
  constructor(
    message: string,
    readonly title = 'Tessaline — Cannot Start',
  ) {
    super(message);
  }
}

/** The user was asked, and would rather end the program than go on. */
export class StartDeclined extends Error {}

const REASONS: Record<string, string> = {
  EACCES: 'it may not be written to',
  EPERM: 'it may not be written to',
  EROFS: 'it is read-only',
  ENOSPC: 'the disk is full',
  ENOTDIR: 'its place is taken by a file',
};

export function fileReason(error: unknown): string {
  const { code, message } = error as NodeJS.ErrnoException;
  return REASONS[code ?? ''] ?? message ?? String(error);
}
