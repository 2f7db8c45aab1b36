/**
 * The door for work that takes longer than a moment. What is registered here stands in the list of processes and in the dock, takes
 * its turn in the queue, and has its buttons there, on the activity page and at its block in a note. Nobody else must be told.
 */
import { isTerminalProcessStatus, type ProcessStatus } from '@/domain/processes/process-record';
import { isCancellation } from '@/foundation/failures/abort';
import { errorSummaryLine } from '@/foundation/failures/person-facing';
import { logErrorOnly, reportError } from '@/foundation/failures/report-error';
import { processDockEntry } from './dock';
import { type Control, controlFlags, type ProcessActions } from './process-actions';
import { processById } from './processes-state';
import { useProcessesStore } from './processes-store';
import type { ProcessStart } from './records';
import { hasRoom } from './run-queue';

interface ProcessLook extends Omit<ProcessStart, 'status'> {
  /** Nobody knows how much there is to do. */
  readonly indeterminate?: boolean;
  /** Names the icon, where it isn't that of the kind of process. */
  readonly dockKind?: string;
  readonly dockLabel?: string;
}

/**
 * Work that lasts as long as a promise: its process waits, runs, completes and fails with it. Cancel and Retry come by themselves;
 * what can pause gives the two functions for it.
 *
 *     registerProcess({
 *       type: 'note_import',
 *       title: file.name,
 *       stageLabelKey: 'processes.stageImporting',
 *       run: ({ signal, progress }) => importFile(file, signal, progress),
 *     });
 */
interface Work {
  /** Called when it is the work's turn, and again by Retry. What it throws is what the person reads. */
  readonly run: (work: WorkHandle) => Promise<unknown>;
  readonly actions?: WorkActions;
  /** For what can't wait behind others: a recording, reading aloud, an answer. */
  readonly startsAtOnce?: boolean;
  /** Said of the process at its end; otherwise its last stage stays. */
  readonly completedLabelKey?: string;
}

export interface WorkHandle extends Pick<ProcessHandle, 'progress' | 'stage'> {
  /** Aborts when the process has ended, whoever ended it. What is reported afterwards is ignored. */
  readonly signal: AbortSignal;
}

/**
 * What can pause can resume, too; each is done when it returns. A `retry` takes the place of running again, and one that is undefined
 * offers none.
 */
type WorkActions = Pick<ProcessActions, 'stop' | 'retry' | 'dismiss' | 'navigate'> &
  ({ readonly pause: Control; readonly resume: Control } | { readonly pause?: undefined; readonly resume?: undefined });

/** Work that keeps its states elsewhere: a press calls its function, and no more. The feature tells the process what came of it. */
interface ReportedWork {
  readonly run?: undefined;
  readonly actions?: ProcessActions;
}

export interface ProcessHandle {
  readonly id: string;
  readonly progress: (done: number, total?: number, stageLabelKey?: string) => void;
  readonly stage: (stageLabelKey: string) => void;
  readonly complete: (stageLabelKey?: string) => void;
  readonly fail: (error: string, stageLabelKey?: string) => void;
  readonly cancel: (stageLabelKey?: string) => void;
  /** All that can be done from now on: what is left out isn't offered any more. */
  readonly setActions: (actions: ProcessActions) => void;
}

const store = useProcessesStore.getState;

/** A process that has the given id already goes on. Work of its own begins anew, unless it is still waiting or running. */
export function registerProcess(registration: ProcessLook & (Work | ReportedWork)): ProcessHandle {
  const { actions, dockKind, indeterminate = false } = registration;
  const look = { ...registration, total: indeterminate ? 0 : Math.max(1, registration.total ?? 1) };
  const id = store().start({ ...look, ...(look.run && firstState(look)) });
  const handle = handleOf(id);
  if (look.run) {
    begin(handle, look);
    return handle;
  }
  if (actions) store().setProcessActions(id, actions);
  if (actions || dockKind) showInDock(id, registration);
  return handle;
}

function handleOf(id: string): ProcessHandle {
  return {
    id,
    progress: (done, total, stageLabelKey) => store().setProgress(id, done, total, stageLabelKey),
    stage: (stageLabelKey) => store().setStatus(id, 'running', stageLabelKey),
    complete: (stageLabelKey) => store().complete(id, stageLabelKey),
    fail: (error, stageLabelKey) => store().fail(id, error, stageLabelKey),
    cancel: (stageLabelKey) => store().setStatus(id, 'canceled', stageLabelKey),
    setActions: (actions) => store().setProcessActions(id, { ...actions, ...controlFlags(actions) }),
  };
}

function showInDock(id: string, { dockKind, dockLabel }: ProcessLook): void {
  const process = processById(store(), id);
  if (!process) return;
  const entry = processDockEntry(process, dockKind);
  store().registerDock({ ...entry, label: dockLabel ?? entry.label });
}

// Work that is a promise

/** By the id of each process whose work waits or runs: what ends that very run. */
const atWork = new Map<string, AbortSignal>();

function begin(handle: ProcessHandle, work: ProcessLook & Work): void {
  const { id } = handle;
  if (atWork.has(id) || !statusOf(id)) return;
  const end = new AbortController();
  atWork.set(id, end.signal);
  const { type, title, total, actions = {}, startsAtOnce } = work;
  const { status, stageLabelKey } = firstState(work);
  store().setStatus(id, status, stageLabelKey);
  store().setProgress(id, 0, total);
  store().clearProcessActions(id);
  store().setProcessActions(id, {
    retry: () => begin(handle, work),
    ...actions,
    pause: steering(id, actions.pause, 'running', 'paused'),
    resume: steering(id, actions.resume, 'paused', 'running'),
    cancel: () => handle.cancel(),
  });
  showInDock(id, work);

  const unfollow = useProcessesStore.subscribe(() => {
    const status = statusOf(id);
    if (status && !isTerminalProcessStatus(status)) return;
    unfollow();
    atWork.delete(id);
    store().releaseRun(id);
    // No feature's code runs in the middle of an action of the store.
    queueMicrotask(() => end.abort());
  });
  const run = () => perform(handle, work, end.signal);
  if (startsAtOnce) queueMicrotask(run);
  else store().enqueueRun({ id, kind: type, label: title, run });
}

function firstState({ startsAtOnce = false, stageLabelKey }: ProcessLook & Work) {
  const waits = !startsAtOnce && !hasRoom(store());
  return waits
    ? ({ status: 'queued', stageLabelKey: 'transcribe.stageWaiting' } as const)
    : ({ status: 'running', stageLabelKey } as const);
}

async function perform(handle: ProcessHandle, work: ProcessLook & Work, signal: AbortSignal): Promise<void> {
  const { id } = handle;
  const isCurrent = () => atWork.get(id) === signal;
  if (!isCurrent()) return;
  store().setStatus(id, 'running', work.stageLabelKey);
  try {
    await work.run({
      signal,
      progress: (...step) => {
        if (isCurrent()) handle.progress(...step);
      },
      stage: (stageLabelKey) => {
        // Paused work may go on for a moment.
        if (isCurrent()) store().setStatus(id, statusOf(id) ?? 'running', stageLabelKey);
      },
    });
    if (isCurrent()) handle.complete(work.completedLabelKey);
  } catch (failure) {
    if (!isCurrent()) return;
    if (isCancellation(failure)) return handle.cancel();
    logErrorOnly(`process.${work.type}`, failure);
    handle.fail(errorSummaryLine(failure));
  }
}

/** A control that also says what it has done. One that fails changes nothing. */
function steering(id: string, control: Control | undefined, from: ProcessStatus, to: ProcessStatus) {
  if (!control) return undefined;
  let isPressed = false;
  return async () => {
    if (isPressed || statusOf(id) !== from) return;
    isPressed = true;
    try {
      await control();
      if (statusOf(id) === from) store().setStatus(id, to);
    } catch (failure) {
      reportError(`processes.${to}`, failure);
    } finally {
      isPressed = false;
    }
  };
}

function statusOf(id: string): ProcessStatus | undefined {
  return processById(store(), id)?.status;
}
