/** Ends a turn whose model makes the same call again and again. The code in its message has words for people. */
export class RuntimeToolStallError extends Error {
  override readonly name = 'RuntimeToolStallError';

  constructor(
    cause: string,
    readonly lastToolName: string | null,
    readonly lastResult: string | null,
  ) {
    super(`assistant_no_progress: ${cause}`);
  }
}
