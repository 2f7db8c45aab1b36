/** What the desktop shell does for whoever records: it puts their questions to the person, and tells when the computer sleeps or locks. */
import { fieldsOf, numberFrom, textOrNull } from '@/domain/unknown-value';
import type { RecordingHost } from './recording-host';

export interface CaptureQuestion {
  readonly id: string;
  readonly title: string;
  readonly message: string;
  readonly confirmLabel: string;
  /** A second button, which answers "stop". */
  readonly stopLabel: string | null;
  /**
   * True confirms, "stop" is the second button, and undefined means that nobody decided: the
   * question was cancelled or its deadline passed.
   */
  readonly answer: (answer: true | 'stop' | undefined) => void;
}

export interface CapturePower {
  readonly suspended: boolean;
  readonly locked: boolean;
  readonly lockDetection: 'known' | 'unknown';
  readonly idleFallback: boolean;
}

export interface CaptureShell {
  /** Another list after each change. */
  readonly questions: () => readonly CaptureQuestion[];
  readonly power: () => CapturePower;
  readonly setPower: (changes: Partial<CapturePower>) => void;
  /** Calls after each change; gives the function that ends it. */
  readonly subscribe: (listener: () => void) => () => void;
}

/** By `installId` the cloud tells computers apart. */
export function answerForCaptures({ answers, report }: RecordingHost, installId: string): CaptureShell {
  const listeners = new Set<() => void>();
  // Replaced on each change and never altered in place, so a listener can tell by identity that
  // the list is new.
  let questions: readonly CaptureQuestion[] = [];
  let power: CapturePower = { suspended: false, locked: false, lockDetection: 'known', idleFallback: false };
  let suspendedAt = 0;
  const tell = () => listeners.forEach((listener) => listener());
  const cancel = (id: unknown) => questions.find((question) => question.id === id)?.answer(undefined);

  answers.set('analyticsDevice', { os: 'linux', installId });
  answers.set('cancelCapturePrompt', cancel);
  answers.set('requestCapturePrompt', (given: unknown) => {
    const { id, title, message, confirmLabel, stopLabel, deadline } = fieldsOf(given);
    // Asking again under the same id first settles the earlier question with undefined, so its
    // caller isn't left waiting.
    cancel(id);
    return new Promise((resolve) => {
      const question: CaptureQuestion = {
        id: String(id),
        title: String(title),
        message: String(message),
        confirmLabel: String(confirmLabel),
        stopLabel: textOrNull(stopLabel),
        answer(answer) {
          // Removes by identity, not by id, so the late timer of a replaced question can't take
          // away its successor. A second answer changes nothing: the question is already gone, and
          // a promise resolves once. That is why the timer needn't be cleared.
          questions = questions.filter((one) => one !== question);
          tell();
          resolve(answer);
        },
      };
      questions = [...questions, question];
      tell();
      const until = numberFrom(deadline);
      // The deadline is a point in time in milliseconds, not a duration. One that has passed gives
      // a negative delay, and the question ends almost at once. Without a deadline it stands until
      // answered.
      if (until !== undefined) setTimeout(() => question.answer(undefined), until - Date.now());
    });
  });
  answers.set('getCapturePowerState', () => power);

  return {
    questions: () => questions,
    power: () => power,
    setPower(changes) {
      // Has to be read before `power` is replaced below, or the change from asleep to awake would
      // be lost.
      const wakes = power.suspended && changes.suspended === false;
      if (changes.suspended) suspendedAt = Date.now();
      power = { ...power, ...changes };
      // Only waking carries `sleptMs`: suspended at 1,000 and woken at 61,000, it reports 60,000.
      // Otherwise the spread of false adds nothing.
      report('onCapturePowerState', { ...power, ...(wakes && { sleptMs: Date.now() - suspendedAt }) });
      tell();
    },
    subscribe(listener) {
      listeners.add(listener);
      return () => listeners.delete(listener);
    },
  };
}
