/**
 * The dock: the jobs that run now, each with its progress and the controls that its feature offers. An entry usually has a process
 * of the same id behind it, which follows what the entry is told. An entry that ended leaves after a moment.
 */
import { clamp } from '@/domain/numbers';
import {
  buildProcessProgress,
  isSameProgress,
  type LocalProcess,
  type ProcessProgress,
  type ProcessStatus,
  type ProcessType,
  progressPercent,
} from '@/domain/processes/process-record';
import { changedProcess } from '@/domain/processes/process-rules';
import {
  type DockEntity,
  isEndedInDock,
  type ProcessActions,
  processById,
  type ProcessesPorts,
  pruneProcessActions,
  withoutKeys,
} from './processes-state';
import { pushProcessToRemote } from './remote';
import { persistLocalProcesses, persistLocalProcessesSoon } from './storage';

export type DockPatch = Partial<Omit<DockEntity, 'id' | 'updatedAt'>>;
type NewDockEntity = Pick<DockEntity, 'id' | 'kind' | 'status' | 'label'> & DockPatch;

/** How long a person can see the end of a job, and read why it failed. */
const ENDED_SHOWN_MS = 2_500;
const FAILED_SHOWN_MS = 8_000;

export function processDock({ get, set }: ProcessesPorts) {
  const removeEnded = (id: string): void => {
    const status = get().dockEntities.get(id)?.status;
    if (status && isEndedInDock(status)) removeDock(id);
  };

  const removeDock = (id: string): void => {
    const { dockEntities, dockOrder, processActions } = get();
    if (!dockEntities.has(id)) return;
    set({
      dockEntities: withoutKeys(dockEntities, [id]),
      dockOrder: dockOrder.filter((other) => other !== id),
      ...(!processById(get(), id) && { processActions: withoutKeys(processActions, [id]) }),
    });
  };

  return {
    removeDock,

    /** Gives the id. */
    registerDock(entity: NewDockEntity): string {
      const { id } = entity;
      const { dockEntities, dockOrder, processActions } = get();
      const now = Date.now();
      const entry = { done: 0, total: 0, ...entity, startedAt: entity.startedAt ?? now, updatedAt: now };
      set({
        dockEntities: new Map(dockEntities).set(id, entry),
        dockOrder: dockOrder.includes(id) ? dockOrder : [...dockOrder, id],
        processActions: new Map(processActions).set(id, mergeProcessActions(entity, processActions.get(id))),
      });
      return id;
    },

    updateDock(id: string, patch: DockPatch): void {
      const { dockEntities, processActions, localProcesses } = get();
      const now = Date.now();
      const before = dockEntities.get(id);
      const process = processById(get(), id);
      if (!before && !process) return;
      const entry = before && { ...before, ...patch, updatedAt: now };
      const changed = process && applyDockPatchToProcess(process, patch, now);
      const processes =
        changed && changed !== process
          ? localProcesses.map((one) => (one === process ? changed : one))
          : localProcesses;
      const own = mergeProcessActions(patch, processActions.get(id));
      const actions = own === processActions.get(id) ? processActions : new Map(processActions).set(id, own);
      set({
        ...(entry && { dockEntities: new Map(dockEntities).set(id, entry) }),
        localProcesses: processes,
        processActions: pruneProcessActions(processes, actions),
      });
      if (changed && changed !== process) {
        if (changed.status === process.status) persistLocalProcessesSoon(processes);
        else persistLocalProcesses(processes);
        pushProcessToRemote(changed);
      }
      if (entry && isEndedInDock(entry.status)) {
        setTimeout(removeEnded, entry.status === 'failed' ? FAILED_SHOWN_MS : ENDED_SHOWN_MS, id);
      }
    },

    clearCompletedDock(): void {
      const { dockEntities, dockOrder } = get();
      const ended = [...dockEntities.values()].filter(({ status }) => isEndedInDock(status)).map(({ id }) => id);
      if (ended.length === 0) return;
      set({
        dockEntities: withoutKeys(dockEntities, ended),
        dockOrder: dockOrder.filter((id) => !ended.includes(id)),
      });
    },
  };
}

/** The later controls over the earlier ones. What the patch leaves out, or sets to nothing, stays. */
function mergeProcessActions(patch: ProcessActions, existing: ProcessActions = {}): ProcessActions {
  const given = ACTION_NAMES.filter((name) => patch[name] != null).map((name) => [name, patch[name]]);
  return given.length === 0 ? existing : { ...existing, ...Object.fromEntries(given) };
}

const ACTION_NAMES = [
  'pause',
  'resume',
  'stop',
  'cancel',
  'retry',
  'navigate',
  'canPause',
  'canResume',
  'canStop',
  'canCancel',
] as const satisfies readonly (keyof ProcessActions)[];

// From process to entry

export function processDockEntity(
  process: LocalProcess,
  actions: ProcessActions = {},
  kind: string = DOCK_KINDS[process.type] ?? 'upload',
): DockEntity {
  const { id, status, title, createdAt, updatedAt, error } = process;
  const now = Date.now();
  return {
    id,
    kind,
    status: status === 'queued' ? 'starting' : status,
    label: title,
    ...dockProgress(process),
    startedAt: Date.parse(createdAt) || now,
    updatedAt: Date.parse(updatedAt) || now,
    ...(error && { error }),
    ...actions,
    ...dockFlags(actions),
  };
}

export function dockProgress({ done, total, pct }: LocalProcess) {
  return { done, total, progress: total > 0 ? pct / 100 : undefined };
}

/** A control is offered where there is one, unless its flag says otherwise. */
export function dockFlags(actions: ProcessActions) {
  const { pause, resume, stop, cancel } = actions;
  return {
    canPause: actions.canPause ?? Boolean(pause),
    canResume: actions.canResume ?? Boolean(resume),
    canStop: actions.canStop ?? Boolean(stop),
    canCancel: actions.canCancel ?? Boolean(cancel),
  };
}

const DOCK_KINDS: Partial<Record<ProcessType, string>> = {
  dictation: 'mic',
  live_recording: 'live',
  transcribe_file: 'transcribe',
  batch_transcribe_files: 'transcribe',
  note_retranscribe: 'transcribe',
  tts_read: 'tts-read',
  ai_edit: 'ai-edit',
};

// From entry to process

const PROCESS_STATUSES = new Map<string, ProcessStatus>([
  ['starting', 'queued'],
  ['running', 'running'],
  ['finishing', 'running'],
  ['paused', 'paused'],
  ['completed', 'completed'],
  ['failed', 'failed'],
  ['canceled', 'canceled'],
]);

/** The same record when the patch holds nothing for it. */
function applyDockPatchToProcess(process: LocalProcess, patch: DockPatch, now: number): LocalProcess {
  const status = PROCESS_STATUSES.get(patch.status ?? '') ?? process.status;
  const progress = patchedProgress(process, patch);
  const changes = {
    ...(status !== process.status && { status }),
    ...(!isSameProgress(progress, process) && { progress }),
    ...(patch.error !== undefined && (status !== process.status || !patch.status) && { error: patch.error }),
    ...(patch.label && patch.label !== process.title && { title: patch.label }),
  };
  return Object.keys(changes).length === 0 ? process : changedProcess(process, changes, now);
}

function patchedProgress(process: LocalProcess, { done, total, progress }: DockPatch): ProcessProgress {
  if (done === undefined && total === undefined && progress === undefined) return process.progress;
  const next = { done: done ?? process.done, total: total ?? process.total };
  const counted = next.total > 0 ? progressPercent(next.done, next.total) : process.pct;
  const pct = progress === undefined ? counted : Math.round(clamp(progress, 0, 1) * 100);
  return buildProcessProgress(next.done, next.total, pct);
}
