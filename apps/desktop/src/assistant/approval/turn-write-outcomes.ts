/** What became of each write of a turn, for the screen that shows the turn and for the service that counts its changes. */

export type WriteEnd = 'verified' | 'unverified' | 'rejected';

export interface TurnWrite {
  /** The id of the action. */
  readonly action: string;
  /** What it was about, in a few words. */
  readonly target: string;
  /** Null while it runs. */
  readonly outcome: WriteEnd | null;
  readonly changed: boolean;
}

type Listener = (writes: readonly TurnWrite[]) => void;

const writesOfTurns = new WeakMap<AbortSignal, readonly TurnWrite[]>();
const listeners = new WeakMap<AbortSignal, Listener>();

export function turnWrites(signal: AbortSignal): readonly TurnWrite[] {
  return writesOfTurns.get(signal) ?? [];
}

/** A turn has one listener: the screen that shows it. */
export function followTurnWrites(signal: AbortSignal, listener: Listener): void {
  listeners.set(signal, listener);
}

/** Gives the function that tells how the write ended. The first end counts. */
export function trackTurnWrite(
  signal: AbortSignal | undefined,
  about: Pick<TurnWrite, 'action' | 'target'>,
): (outcome: WriteEnd, changed?: boolean) => void {
  if (!signal) return () => undefined;
  const keep = (writes: readonly TurnWrite[]) => {
    writesOfTurns.set(signal, writes);
    listeners.get(signal)?.(writes);
  };
  let current: TurnWrite = { ...about, outcome: null, changed: false };
  keep([...turnWrites(signal), current]);
  return (outcome, changed = false) => {
    if (current.outcome !== null) return;
    const ended = { ...current, outcome, changed: changed && outcome !== 'rejected' };
    keep(turnWrites(signal).map((write) => (write === current ? ended : write)));
    current = ended;
  };
}

export function countTurnChanges(signal: AbortSignal | undefined): number {
  return signal ? turnWrites(signal).filter(({ changed }) => changed).length : 0;
}
