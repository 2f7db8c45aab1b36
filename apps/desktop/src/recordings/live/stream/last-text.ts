/**
 * Tells when the service has written down all that it was sent:
 *
 *   listening ── wait: the capture ends ──> awaited ── noteSent: the last sound is sent ──> drained, once it is quiet
 *                                              │ the service says that it is done ──> complete
 *                                              │ the line breaks, or it takes too long ──> incomplete
 *
 * An older service can't say that it is done, so there the end is told from what comes.
 */

/**
 * Whether all text has come: "drained" where the service can't confirm it but nothing was left open. "incomplete" and "timeout" mean
 * that words may be missing.
 */
export type FinishResult = 'complete' | 'drained' | 'incomplete' | 'timeout' | 'canceled';

interface Awaited {
  readonly resolve: (result: FinishResult) => void;
  timer?: ReturnType<typeof setTimeout>;
  drainTimer?: ReturnType<typeof setTimeout>;
  startedAt: number;
}

/** So long the last words may take to come back as text. */
export const LAST_WORDS_MS = 1200;
const FINISH_MS = 5000;
const CONFIRMED_FINISH_MS = 10_000;
const SHORTEST_DRAIN_MS = 300;

/** `onSettled` is called before `wait` gives its result. */
export function createLastText(onSettled: (result: FinishResult) => void) {
  let awaited: Awaited | undefined;
  let canConfirm = false;
  let isConfirmed = false;
  let hasFinal = false;
  let hasInterim = false;

  const settle = (result: FinishResult) => {
    if (!awaited) return;
    const { resolve, timer, drainTimer } = awaited;
    awaited = undefined;
    clearTimeout(timer);
    clearTimeout(drainTimer);
    onSettled(result);
    resolve(result);
  };
  const limit = (ms: number) => {
    if (!awaited) return;
    clearTimeout(awaited.timer);
    awaited.timer = setTimeout(() => settle('timeout'), Math.max(0, ms));
  };
  const awaitQuiet = () => {
    if (!awaited || canConfirm) return;
    clearTimeout(awaited.drainTimer);
    if (!hasFinal || hasInterim) return;
    const rest = awaited.startedAt + LAST_WORDS_MS - performance.now();
    awaited.drainTimer = setTimeout(() => settle('drained'), Math.max(SHORTEST_DRAIN_MS, rest));
  };

  return {
    isAwaited: () => awaited !== undefined,
    settle,
    wait: () =>
      new Promise<FinishResult>((resolve) => {
        awaited = { resolve, startedAt: performance.now() };
        limit(canConfirm ? CONFIRMED_FINISH_MS : FINISH_MS);
      }),
    noteSent(): void {
      if (awaited) awaited.startedAt = performance.now();
      awaitQuiet();
    },

    /** Forgets whether the service can confirm the end: each line is told anew. */
    beginLine(): void {
      canConfirm = false;
    },
    /** Waits for the service to say when it is done. */
    expectConfirmation(): void {
      canConfirm = true;
      if (!awaited) return;
      clearTimeout(awaited.drainTimer);
      limit(awaited.startedAt + CONFIRMED_FINISH_MS - performance.now());
    },
    confirm(): void {
      if (!canConfirm) return;
      isConfirmed = true;
      settle(hasInterim ? 'incomplete' : 'complete');
    },
    /** Notes a text, or without one that an utterance has ended or no words were heard. */
    noteText(text?: { readonly isFinal: boolean }): void {
      if (text) hasInterim = !text.isFinal;
      if (text?.isFinal) hasFinal = true;
      awaitQuiet();
    },
    noteLost(code: number | undefined): void {
      settle(!canConfirm && code === 1000 && !hasInterim ? 'complete' : 'incomplete');
    },

    /** Whether all text of a pause has come: false where the service could have confirmed it, and didn't. */
    async isWholeAfter(end: Promise<void>): Promise<boolean> {
      isConfirmed = false;
      await end;
      return isConfirmed || !canConfirm;
    },
  };
}
