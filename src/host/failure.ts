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
