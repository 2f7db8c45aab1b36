/**
 * What time does to processes: when one counts as stalled, how long a finished one is kept, and how work ends that nobody
 * reports on any more. All take the time of now in milliseconds.
 */
import {
  isInterruptedOnCloseError,
  isMirroredProcessType,
  isStalledProcessError,
  isTerminalProcessStatus,
  latestEvents,
  type LocalProcess,
  materializeLocalProcess,
  PROCESS_DICTATION_NOT_STARTED_SENTINEL,
  PROCESS_INTERRUPTED_SENTINEL,
  PROCESS_LIST_LIMIT,
  PROCESS_STALLED_SENTINEL,
  type ProcessEvent,
  processTime,
} from './process-record';

type Processes = readonly LocalProcess[];

const SECOND_MS = 1_000;
const MINUTE_MS = 60 * SECOND_MS;
const HOUR_MS = 60 * MINUTE_MS;
export const DAY_MS = 24 * HOUR_MS;

/** A copy with these changes, made now. */
export function changedProcess(process: LocalProcess, changes: Partial<LocalProcess>, now: number): LocalProcess {
  return materializeLocalProcess({ ...process, ...changes, updatedAt: new Date(now).toISOString() });
}

export function withProcessEvent(process: LocalProcess, event: ProcessEvent, now: number): LocalProcess {
  return changedProcess(process, { events: latestEvents([...(process.events ?? []), event]) }, now);
}

// Stalled

/** Stages that take minutes at most. */
const SHORT_STAGES = /prepar|upload|sending|extract|download|openingLink/i;

export function isProcessStalled(process: LocalProcess, now: number, minimumAgeMs = 0): boolean {
  const time = processTime(process);
  if (isTerminalProcessStatus(process.status) || time === 0) return false;
  return now - time >= Math.max(silenceLimit(process), minimumAgeMs);
}

function silenceLimit({ status, stageLabelKey }: LocalProcess): number {
  if (status === 'paused') return 7 * DAY_MS;
  return SHORT_STAGES.test(stageLabelKey) ? 2 * HOUR_MS : DAY_MS;
}

export function stalledProcess(process: LocalProcess, now: number): LocalProcess {
  return changedProcess(process, { status: 'failed', error: PROCESS_STALLED_SENTINEL }, now);
}

// Kept or forgotten

/** The processes to keep, newest first. Active ones always stay, and finished ones fill the room that they leave. */
export function applyProcessRetention(processes: Processes, now: number): Processes {
  const timed = processes
    .filter((process) => !isTerminalProcessStatus(process.status) || isRecent(process, now))
    .map((process) => ({ process, time: processTime(process) }))
    .toSorted((one, other) => other.time - one.time);
  let room = PROCESS_LIST_LIMIT - timed.filter(({ process }) => !isTerminalProcessStatus(process.status)).length;
  return timed.map(({ process }) => process).filter(({ status }) => !isTerminalProcessStatus(status) || room-- > 0);
}

function isRecent(process: LocalProcess, now: number): boolean {
  const { createdAt, updatedAt } = process;
  return isDictationWithoutEnd(process)
    ? now - (Date.parse(createdAt || updatedAt) || 0) <= DAY_MS
    : now - processTime(process) <= 14 * DAY_MS;
}

function isDictationWithoutEnd({ type, error }: LocalProcess): boolean {
  return (
    type === 'dictation' &&
    (isInterruptedOnCloseError(error) ||
      isStalledProcessError(error) ||
      error === PROCESS_DICTATION_NOT_STARTED_SENTINEL)
  );
}

// Dictations that never reported back

interface Expiry {
  readonly processes: Processes;
  /** Those that ended by it. */
  readonly changed: Processes;
}

export function expireStaleDictations(processes: Processes, now: number): Expiry {
  const changed: LocalProcess[] = [];
  const next = processes.map((process) => {
    const expired = expiredDictation(process, now);
    if (expired) changed.push(expired);
    return expired ?? process;
  });
  return changed.length === 0 ? { processes, changed } : { processes: applyProcessRetention(next, now), changed };
}

/** What the person asked for with a shortcut or a button, before the microphone is open. */
const ANNOUNCED_STAGES = ['processes.stageDictationHotkey', 'processes.stageDictationButton'];

/** How long a running dictation may say nothing in these stages. */
const SILENCE_LIMITS = new Map([
  ['processes.stageDictationPaused', 3 * HOUR_MS],
  ['processes.stageDictationEncoding', 5 * MINUTE_MS],
  ['processes.stageDictationUploading', 5 * MINUTE_MS],
  ['processes.stageDictationTranscribing', 5 * MINUTE_MS],
  ['processes.stageDictationPasting', 5 * MINUTE_MS],
]);

/** A dictation that was silent for too long, as failed or interrupted; undefined for every other process. */
function expiredDictation(process: LocalProcess, now: number): LocalProcess | undefined {
  const { type, status, done, stageLabelKey } = process;
  const time = processTime(process);
  if (type !== 'dictation' || time === 0) return undefined;
  const silence = now - time;
  if (status === 'queued' && done === 0 && ANNOUNCED_STAGES.includes(stageLabelKey) && silence > 30 * SECOND_MS) {
    return dictationNotStarted(process, now);
  }
  const isSilent = silence > (SILENCE_LIMITS.get(stageLabelKey) ?? Infinity);
  return status === 'running' && done > 0 && isSilent ? interruptDictation(process, now) : undefined;
}

function dictationNotStarted(process: LocalProcess, now: number): LocalProcess {
  const stageLabelKey = 'processes.stageDictationFailed';
  const end = { status: 'failed', stageLabelKey, error: PROCESS_DICTATION_NOT_STARTED_SENTINEL } as const;
  const detail = 'No recorder stage arrived after the hotkey pre-allocation; no audio was captured for this process.';
  return changedProcess(withWarning(process, 'Dictation did not start', detail, now), end, now);
}

export function interruptDictation(process: LocalProcess, now: number): LocalProcess {
  const stageLabelKey = 'processes.stageDictationCanceled';
  const end = { status: 'canceled', stageLabelKey, error: PROCESS_INTERRUPTED_SENTINEL } as const;
  const detail =
    'The app stopped receiving process updates before the final done event. ' +
    'The audio recovery file may still exist and the transcription request may have completed.';
  return changedProcess(withWarning(process, 'Dictation interrupted before final confirmation', detail, now), end, now);
}

function withWarning(process: LocalProcess, message: string, detail: string, now: number): LocalProcess {
  return withProcessEvent(process, { ts: new Date(now).toISOString(), message, detail, tone: 'warning' }, now);
}

// After a restart

interface Whereabouts {
  /** True when this client keeps a list of what it started, and the process isn't in it. */
  readonly runsElsewhere: boolean;
  /** True when an import of documents goes on with it after a restart. */
  readonly hasDocumentJob: boolean;
}

/** Gives work that was active when the app closed the status that is true now. */
export function closeAfterRestart(process: LocalProcess, where: Whereabouts, now: number): LocalProcess {
  const { type, status, done, total, error } = process;
  if (status === 'paused') {
    return type !== 'dictation' && isProcessStalled(process, now) ? stalledProcess(process, now) : process;
  }
  if (isTerminalProcessStatus(status)) return process;
  if (type === 'note_import' && where.hasDocumentJob) return process;
  if (isMirroredProcessType(type) && where.runsElsewhere) return process;
  if (total > 0 && done >= total && type !== 'transcribe_file' && type !== 'note_import') {
    return changedProcess(process, { status: 'completed', progress: { done: total, total, pct: 100 } }, now);
  }
  if (type === 'dictation') return interruptDictation(process, now);
  return changedProcess(process, { status: 'failed', error: error || PROCESS_INTERRUPTED_SENTINEL }, now);
}
