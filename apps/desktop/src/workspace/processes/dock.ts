/**
 * The dock: the jobs that run now. An entry usually has a process of the same id behind it; what one of the two is told, the other
 * says, too. An entry that ended leaves after a moment.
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
import { controlFlags, type ProcessActions, splitActions, withActions } from './process-actions';
import {
  type DockEntity,
  type DockEntry,
  isEndedInDock,
  processById,
  type ProcessesFields,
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
  /** By the ids of the entries that have ended. */
  const leaving = new Map<string, ReturnType<typeof setTimeout>>();
  // Reads the status again when the time is up: registerDock can put a running entry in the place
  // of an ended one without clearing its timer, and that entry has to stay.
  const removeEnded = (id: string): void => {
    leaving.delete(id);
    const status = get().dockEntities.get(id)?.status;
    if (status && isEndedInDock(status)) removeDock(id);
  };
  const leaveWhenEnded = ({ id, status }: DockEntry): void => {
    // What ended a moment ago may have been tried again since.
    clearTimeout(leaving.get(id));
    // For a status that hasn't ended, the old timer is gone and no new one starts. An entry that
    // fails gets 8,000 ms; if it runs again after 3,000 and later completes, it gets 2,500 from
    // that moment on.
    const shownMs = status === 'failed' ? FAILED_SHOWN_MS : ENDED_SHOWN_MS;
    if (isEndedInDock(status)) leaving.set(id, setTimeout(removeEnded, shownMs, id));
  };

  const removeDock = (id: string): void => {
    const { dockEntities, dockOrder } = get();
    if (!dockEntities.has(id)) return;
    const left = {
      dockEntities: withoutKeys(dockEntities, [id]),
      dockOrder: dockOrder.filter((other) => other !== id),
    };
    set(pruneProcessActions(get(), left));
  };

  return {
    removeDock,

    /** Gives the id. The controls that are given here are the process's, as with `setProcessActions`. */
    registerDock(entity: NewDockEntity): string {
      const { actions, rest } = splitActions(entity);
      const { id } = rest;
      const { dockEntities, dockOrder, processActions } = get();
      const now = Date.now();
      // Registering an id again replaces the whole entry, with counts from zero and a new start
      // unless they are given, but it keeps its place in the order.
      const entry = { done: 0, total: 0, ...rest, startedAt: rest.startedAt ?? now, updatedAt: now };
      set({
        dockEntities: new Map(dockEntities).set(id, entry),
        dockOrder: dockOrder.includes(id) ? dockOrder : [...dockOrder, id],
        processActions: withActions(processActions, id, actions),
      });
      return id;
    },

    // Patches the entry and the process of the same id together. Without an entry the process
    // still gets the change; without both nothing happens.
    updateDock(id: string, patch: DockPatch): void {
      const { dockEntities, localProcesses, processActions } = get();
      const now = Date.now();
      const before = dockEntities.get(id);
      const process = processById(get(), id);
      if (!before && !process) return;
      const { actions, rest } = splitActions(patch);
      const entry = before && { ...before, ...rest, updatedAt: now };
      // An unchanged process comes back as the same object. The comparisons by identity below rely
      // on this: the list then stays the same, and nothing is saved or sent.
      const changed = process && applyDockPatchToProcess(process, rest, now);
      const processes =
        changed && changed !== process
          ? localProcesses.map((one) => (one === process ? changed : one))
          : localProcesses;
      const change = { localProcesses: processes, processActions: withActions(processActions, id, actions) };
      set(
        pruneProcessActions(get(), {
          ...change,
          ...(entry && { dockEntities: new Map(dockEntities).set(id, entry) }),
        }),
      );
      if (changed && changed !== process) {
        if (changed.status === process.status) persistLocalProcessesSoon(processes);
        else persistLocalProcesses(processes);
        pushProcessToRemote(changed);
      }
      if (entry) leaveWhenEnded(entry);
    },

    /** Says in the dock what has become of the processes, whoever changed them: a feature, the person, another window or device. */
    followProcesses(before: ProcessesFields): void {
      const state = get();
      const { dockEntities } = state;
      // Records are compared by identity, so an entry is touched only if its process was replaced
      // since the state before. An entry without a process stays as it is.
      const followed = [...dockEntities.values()].flatMap((entry) => {
        const process = processById(state, entry.id);
        return process && process !== processById(before, entry.id) ? [followedEntry(entry, process)] : [];
      });
      if (followed.length === 0) return;
      set({ dockEntities: new Map([...dockEntities, ...followed.map((entry) => [entry.id, entry] as const)]) });
      // Here dockEntities is still the map from before the set, so real changes of status are
      // found. Progress that comes in late doesn't prolong the stay of an ended entry.
      for (const entry of followed) if (entry.status !== dockEntities.get(entry.id)?.status) leaveWhenEnded(entry);
    },

    clearCompletedDock(): void {
      const { dockEntities, dockOrder } = get();
      // Timers of these entries may still be running; removeEnded then finds no entry and does
      // nothing.
      const ended = [...dockEntities.values()].filter(({ status }) => isEndedInDock(status)).map(({ id }) => id);
      if (ended.length === 0) return;
      set({
        dockEntities: withoutKeys(dockEntities, ended),
        dockOrder: dockOrder.filter((id) => !ended.includes(id)),
      });
    },
  };
}

// From process to entry

export function processDockEntity(process: LocalProcess, actions?: ProcessActions, kind?: string): DockEntity {
  return withControls(processDockEntry(process, kind), actions);
}

export function withControls(entry: DockEntry, actions?: ProcessActions): DockEntity {
  const entity = { ...entry, ...actions };
  // The flags are worked out from the entry with its controls merged in, and come last so that
  // they win over older flags of the same name.
  return { ...entity, ...controlFlags(entity) };
}

export function processDockEntry(
  process: LocalProcess,
  kind: string = DOCK_KINDS[process.type] ?? 'upload',
): DockEntry {
  const { id, status, title, done, total, pct, createdAt, updatedAt, error } = process;
  const now = Date.now();
  // Without a total the share isn't known, so progress is undefined rather than 0; with one, a pct
  // of 40 becomes 0.4. A date that can't be parsed gives NaN, and the current time stands in for
  // it.
  return {
    id,
    kind,
    status: status === 'queued' ? 'starting' : status,
    label: title,
    done,
    total,
    progress: total > 0 ? pct / 100 : undefined,
    startedAt: Date.parse(createdAt) || now,
    updatedAt: Date.parse(updatedAt) || now,
    ...(error && { error }),
  };
}

/** The entry keeps its own name and icon, and "finishing" is a way to run. */
function followedEntry(entry: DockEntry, process: LocalProcess): DockEntry {
  // 'finishing' maps to 'running', so the entry keeps that word while the process runs and gives
  // it up once the process fails or completes. Unknown progress leaves the entry's own in place,
  // while the error is replaced even by undefined, so an old one doesn't linger.
  const { status, progress, done, total, updatedAt } = processDockEntry(process);
  return {
    ...entry,
    status: PROCESS_STATUSES.get(entry.status) === process.status ? entry.status : status,
    progress: status === 'completed' ? 1 : (progress ?? entry.progress),
    done,
    total,
    updatedAt,
    error: process.error,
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
  // Holds only what differs from the record. An error counts when the status changes with it or
  // the patch names no status; beside a status that the process already has, it is dropped. An
  // empty label never clears the title.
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
  // A given progress wins over the counts and is cut to its range: 0.456 becomes 46, and 1.3
  // becomes 100. Otherwise the percentage comes from the counts, or stays as it was while the
  // total is 0.
  const counted = next.total > 0 ? progressPercent(next.done, next.total) : process.pct;
  const pct = progress === undefined ? counted : Math.round(clamp(progress, 0, 1) * 100);
  return buildProcessProgress(next.done, next.total, pct);
}
