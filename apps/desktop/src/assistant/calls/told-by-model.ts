/** A failure that people expect, such as a file with a password. The model says so in its answer, and no notice comes beside it. */
export class ToldByModelError extends Error {
  override readonly name: string = 'ToldByModelError';

  /** `human` is the same for the person, where no model tells it. */
  constructor(
    message: string,
    readonly human?: string,
    options?: ErrorOptions,
  ) {
    super(message, options);
  }
}
