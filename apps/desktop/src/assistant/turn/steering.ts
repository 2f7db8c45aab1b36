/** What the person adds while a turn runs. It reaches the turn between its rounds. */

/** Gives what was added since it was last asked, each text once. */
type SteeringSource = (signal: AbortSignal) => readonly string[];

let source: SteeringSource | undefined;

/** For the screen on which the person writes. Gives the function that ends it. */
export function registerSteeringSource(added: SteeringSource): () => void {
  source = added;
  return () => {
    if (source === added) source = undefined;
  };
}

/** `signal` is that with which the turn was started. */
export function pendingSteeringMessages(signal: AbortSignal | undefined): readonly string[] {
  return (signal && source?.(signal)) ?? [];
}

const WHILE_WORKING =
  'The user added this while you were working. Take it into account from now on. Do not redo finished steps unless it asks for that.';
const AFTER_THE_ANSWER =
  'The user added this while you were writing the answer above. Write the complete answer again, taking it into account. Do not mention that you are rewriting it.';

export function steeringUserMessage(texts: readonly string[]): string {
  return [WHILE_WORKING, ...texts].join('\n\n');
}

export function steeringRewriteMessage(texts: readonly string[]): string {
  return [AFTER_THE_ANSWER, ...texts].join('\n\n');
}
