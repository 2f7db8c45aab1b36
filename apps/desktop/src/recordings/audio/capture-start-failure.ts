/**
 * Why a dictation, a meeting or a recording didn't begin: the one error that their starts throw, what a person reads of it and what
 * the host's log gets. A start that the person stopped is no failure.
 */
import { abortError } from '@quenvarlis/api-client';
import { create } from 'zustand';
import { MEDIA_DEVICE_ERROR_KINDS } from '@/domain/processes/process-failure';
import { causeChain, fieldsOf, textOrNull, trimmedText } from '@/domain/unknown-value';
import { appendErrorLog } from '@/foundation/failures/error-log';
import { getDesktopBridge } from '@/foundation/host/desktop-bridge';
import type { TextKey } from '@/foundation/i18n/dictionary-parts';
import { translateNow } from '@/recordings/translate';

export type CaptureIssue = 'permission' | 'missing' | 'busy' | 'timeout' | 'noAudio' | 'slow' | 'refused' | 'unknown';

export type CaptureKind = 'dictation' | 'meeting' | 'recording';

/** Of the step, by its name: "lease", "backup", "microphone", "recorder", "first-audio", or one of a meeting's own. */
export class CaptureStartError extends Error {
  override readonly name = 'CaptureStartError';

  constructor(
    readonly issue: CaptureIssue,
    readonly step: string,
    message: string = issue,
  ) {
    super(message);
  }
}

/** How long a dictation may take until it records. */
export const CAPTURE_START_WAIT_MS = 8000;
/** How long an open recorder may give no sound. */
export const CAPTURE_SHORT_WAIT_MS = 3000;
/** How long the start of a live capture may stand still. */
export const CAPTURE_LONG_WAIT_MS = 15_000;

/** Failures of the shared microphone, which are named by their messages. */
const MICROPHONE_CODES: ReadonlyMap<unknown, CaptureIssue> = new Map([
  ['MIC_DEVICE_UNAVAILABLE', 'missing'],
  ['MIC_ENDED', 'busy'],
  ['MIC_DEVICE_BUSY', 'busy'],
]);

export function captureIssueOf(error: unknown): CaptureIssue {
  if (error instanceof CaptureStartError) return error.issue;
  if (fieldsOf(error)['name'] === 'CaptureLeaseDenied') return 'refused';
  for (const link of causeChain(error)) {
    const { name, message } = fieldsOf(link);
    const issue = MEDIA_DEVICE_ERROR_KINDS.get(name) ?? MICROPHONE_CODES.get(message);
    if (issue) return issue;
  }
  return 'unknown';
}

export interface StartIssueNotice {
  readonly issue: CaptureIssue;
  readonly title: string;
  readonly detail: string;
  /** False when the sound had no part in it. */
  readonly audio?: false;
}

/** At these steps a time-out is the microphone's. */
const SOUND_STEPS = new Set(['microphone', 'first-audio']);

export function describeCaptureStartIssue(kind: CaptureKind, error: unknown): StartIssueNotice {
  const issue = captureIssueOf(error);
  const title = translateNow(`captureStart.${kind}.notStarted`);
  const unknownDetail = translateNow('captureStart.unknown.detail');
  if (issue === 'refused' || issue === 'unknown') {
    const message = error instanceof Error ? error.message.trim() : '';
    return { issue, title, detail: message || unknownDetail };
  }
  const step = error instanceof CaptureStartError ? error.step : 'microphone';
  if (issue === 'timeout' && !SOUND_STEPS.has(step)) return { issue, title, detail: unknownDetail };
  return {
    issue,
    title: translateNow(`captureStart.${issue}.title`),
    detail: translateNow(`captureStart.${issue}.detail`),
  };
}

interface StartAttempt {
  readonly deviceId?: string | null;
  readonly mode?: string;
  readonly elapsedMs?: number;
  readonly sessionId?: string;
}

/** One line in the host's error log. `step` is where the start stood, unless the error itself knows. */
export function logCaptureStartFailure(
  kind: CaptureKind,
  step: string,
  error: unknown,
  { deviceId, mode, elapsedMs, sessionId }: StartAttempt = {},
): void {
  if (fieldsOf(error)['byPerson'] === true) return;
  const issue = captureIssueOf(error);
  const at = error instanceof CaptureStartError ? error.step : step;
  const detail = [
    `kind=${kind}`,
    `step=${at}`,
    `issue=${issue}`,
    `device=${deviceId || 'default'}`,
    mode && `mode=${mode}`,
    elapsedMs !== undefined && `elapsedMs=${Math.round(elapsedMs)}`,
    sessionId && `session=${sessionId}`,
    `error=${causeChain(error).map(describeLink).join(' <- ')}`,
  ];
  appendErrorLog('capture.start', `${kind} did not start: ${issue} at ${at}`, detail.filter(Boolean).join(' '));
}

function describeLink(link: unknown): string {
  const { name, message, constraint } = fieldsOf(link);
  const about = `${textOrNull(name) ?? typeof link}: ${textOrNull(message) ?? String(link)}`;
  return trimmedText(constraint) ? `${about} constraint=${trimmedText(constraint)}` : about;
}

/**
 * Stops waiting when the signal aborts. What comes after that is handed to `release`, so that no microphone stays open which nobody
 * waits for.
 */
export function raceCaptureAbort<Result>(
  work: Promise<Result>,
  signal: AbortSignal,
  release?: (late: Result) => void,
): Promise<Result> {
  return new Promise((resolve, reject) => {
    const abort = () => reject(signal.reason instanceof Error ? signal.reason : abortError('Capture canceled'));
    signal.addEventListener('abort', abort, { once: true });
    work
      .then((result) => (signal.aborted ? release?.(result) : resolve(result)), reject)
      .finally(() => signal.removeEventListener('abort', abort));
    if (signal.aborted) abort();
  });
}

/** Ends the wait for one step of a meeting's start. The step itself goes on, and its late answer is ignored. */
export async function withStartStepTimeout<Result>(
  work: Promise<Result>,
  ms: number,
  step: string,
  detailKey: TextKey,
  titleKey: TextKey = 'captureStart.meeting.notStarted',
): Promise<Result> {
  let timer: ReturnType<typeof setTimeout> | undefined;
  const isLate = new Promise<never>((_, reject) => {
    timer = setTimeout(() => {
      const error = new CaptureStartError('timeout', step, `no answer ${ms} ms into the ${step} step`);
      logCaptureStartFailure('meeting', step, error, { elapsedMs: ms });
      const startIssue: StartIssueNotice = {
        issue: 'unknown',
        title: translateNow(titleKey),
        detail: translateNow(detailKey),
        audio: false,
      };
      reject(Object.assign(error, { startIssue }));
    }, ms);
  });
  try {
    return await Promise.race([work, isLate]);
  } finally {
    clearTimeout(timer);
  }
}

/** While the system asks whether the app may hear the microphone, no start is late. */
export async function isMicrophoneAccessPending(): Promise<boolean> {
  try {
    return (await getDesktopBridge()?.microphoneAccessPending?.()) === true;
  } catch {
    return false;
  }
}

export interface ShownStartIssue {
  readonly id: string;
  readonly kind: 'dictation' | 'meeting';
  readonly documentId: string | null;
  readonly notice: StartIssueNotice;
  /** Starts the capture again. */
  readonly retry: () => void;
  /** Called when the person closes it. */
  readonly dismiss?: () => void;
}

/** Why the last start failed, until the next one. */
export const useCaptureStartIssueStore = create<{ readonly issue: ShownStartIssue | null }>()(() => ({ issue: null }));

let issuesShown = 0;

/** The same failure gets another id, so that it shows anew. */
export function showCaptureStartIssue(issue: Omit<ShownStartIssue, 'id'>): void {
  issuesShown += 1;
  useCaptureStartIssueStore.setState({ issue: { ...issue, id: `start-issue-${issuesShown}` } });
}

export function clearCaptureStartIssue(kind?: ShownStartIssue['kind']): void {
  const { issue } = useCaptureStartIssueStore.getState();
  if (issue && (!kind || issue.kind === kind)) useCaptureStartIssueStore.setState({ issue: null });
}
