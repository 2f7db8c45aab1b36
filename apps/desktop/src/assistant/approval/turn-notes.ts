/** What a turn of the assistant has to do with notes. Whoever starts the turn tells it; what isn't told isn't so. */

interface TurnNotes {
  /** The note that the turn read while something was still being written into it. */
  readonly readWhileWritten?: string;
  /** The person is asked before a note changes that they don't have open. */
  readonly asksForOthers?: boolean;
  /** The note from which the person asked. What the turn makes of it is linked to it. */
  readonly source?: string;
}

const notes = new WeakMap<AbortSignal, TurnNotes>();

/** Adds to what was told before. */
export function tellTurnNotes(signal: AbortSignal, told: TurnNotes): void {
  notes.set(signal, { ...notes.get(signal), ...told });
}

export function turnNotes(signal: AbortSignal | undefined): TurnNotes {
  return (signal && notes.get(signal)) ?? {};
}
