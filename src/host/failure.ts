/** A startup failure that is shown to the user as this message, without a stack trace. */
export class CannotStart extends Error {
  constructor(
    message: string,
    readonly title = 'Tessaline — Cannot Start',
  ) {
    super(message);
  }
}

/** The user chose to quit in a startup dialog. */
export class StartDeclined extends Error {}
