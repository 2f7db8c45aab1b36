/**
 * How features start a process, report on it and end it. Each change is kept on this device, offered to the person's other
 * devices, and told in the activity log where it matters.
 */
import { stripProcessErrorCode } from '@/domain/processes/process-failure';
import {
  buildProcessProgress,
  isProcessStatus,
  isProcessType,
  isSameProgress,
  isTerminalProcessStatus,
  type LocalProcess,
  materializeLocalProcess,
  normalizeProcessEvent,
  originFromType,
  ownerFromDocumentId,
  PROCESS_DICTATION_NOT_STARTED_SENTINEL,
  PROCESS_FORCE_ENDED_SENTINEL,
  type ProcessEntityOrigin,
  type ProcessEvent,
  type ProcessFields,
  type ProcessStatus,
  type ProcessType,
  processTime,
  progressPercent,
} from '@/domain/processes/process-record';
import {
  applyProcessRetention,
  changedProcess,
  expireStaleDictations,
  withProcessEvent,
} from '@/domain/processes/process-rules';
import type { NotificationTone } from '@/foundation/failures/notification-items';
import { captureProcessEntityOrigin } from './entity-origin';
import { reportProcessFailure } from './failure-counts';
import { isNotableProgress, logProcessEvent } from './process-log';
import { type ProcessActions, withActions } from './process-actions';
import { processById, type ProcessesPorts, pruneProcessActions, timedId, withoutKeys } from './processes-state';
import { completionStage, isQualityStage } from './quality-notices';
import { deleteProcessFromRemote, pushProcessThrottled, pushProcessToRemote } from './remote';
import { markProcessStartedHere, persistLocalProcesses, persistLocalProcessesSoon, removedProcesses } from './storage';

/**
 * What is left out gets a default in `start`: running, no document, a new id, and a total of 1,
 * which is not the same as an unknown total.
 */
export interface ProcessStart {
  readonly type: ProcessType;
  readonly title: string;
  readonly stageLabelKey: string;
  readonly documentId?: string | null;
  readonly entityOrigin?: ProcessEntityOrigin | null;
  /** 0 where nobody knows how much there is to do. */
  readonly total?: number;
  /** "queued" for work that has to wait for its turn. */
  readonly status?: 'running' | 'queued';
  /** Of a job that has an id already. */
  readonly id?: string;
}

/** Kinds and statuses that this version doesn't know are left out. */
type ExternalProcess = Omit<ProcessFields, 'type' | 'status'> & { readonly type: string; readonly status: string };

/**
 * Changes go to the store first, then to storage, then to the other devices and the log. A changed
 * process is put into the list as a new record through `keep`, `keepRecent` or `keepStep`, and the
 * choice among them decides when it is written and whether controls and old records are cleared
 * away.
 */
export function processRecords({ get, set }: ProcessesPorts) {
  const find = (id: string) => processById(get(), id);

  const keep = (processes: readonly LocalProcess[]): void => {
    // The controls are pruned in the same `set` as the list, so no subscriber sees an ended
    // process that still has the controls of a running one.
    set(pruneProcessActions(get(), { localProcesses: processes }));
    persistLocalProcesses(processes);
  };
  // Used for a new process and by `complete` and `fail`. Steps and forced ends leave the retention
  // alone.
  const keepRecent = (processes: readonly LocalProcess[]): void => keep(applyProcessRetention(processes, Date.now()));
  const withChanged = (changed: LocalProcess): readonly LocalProcess[] =>
    get().localProcesses.map((process) => (process.id === changed.id ? changed : process));
  /** For steps on the way, of which many come in a second. */
  const keepStep = (changed: LocalProcess): void => {
    // Controls aren't pruned here, since pruning goes by ids and statuses and a step changes
    // neither. A change of status must therefore go through `keep`, or the ended process would
    // hold on to its controls.
    const processes = withChanged(changed);
    set({ localProcesses: processes });
    persistLocalProcessesSoon(processes);
  };

  const drop = (ids: readonly string[]): void => {
    const { localProcesses, processActions, dockEntities, dockOrder } = get();
    const processes = localProcesses.filter(({ id }) => !ids.includes(id));
    // List, controls and dock change in one `set`, so the dock never shows an entry whose process
    // has just been removed. `withoutKeys` gives back the same map when none of the ids is in it,
    // which spares subscribers a change.
    set({
      localProcesses: processes,
      processActions: withoutKeys(processActions, ids),
      dockEntities: withoutKeys(dockEntities, ids),
      dockOrder: dockOrder.filter((id) => !ids.includes(id)),
    });
    persistLocalProcesses(processes);
    for (const id of ids) {
      removedProcesses.add(id);
      deleteProcessFromRemote(id);
    }
  };

  return {
    /** Gives the id. A process that has the given one already goes on as it is. */
    start(options: ProcessStart): string {
      // With the default total of 1 a job without steps ends as 1 of 1. A total of 0 that is given
      // stays 0.
      const {
        type,
        title,
        stageLabelKey,
        documentId = null,
        entityOrigin = null,
        total = 1,
        status = 'running',
      } = options;
      const id = options.id ?? timedId('lp');
      // Comes before the look into the list, so that a process which is already there gets marked
      // as well.
      markProcessStartedHere(id);
      if (find(id)) return id;
      const now = new Date().toISOString();
      const process = materializeLocalProcess({
        id,
        type,
        status,
        title,
        stageLabelKey,
        progress: { done: 0, total, pct: 0 },
        origin: originFromType(type),
        owner: ownerFromDocumentId(documentId),
        entityOrigin: captureProcessEntityOrigin({ entityOrigin, documentId, fallbackTitle: title }),
        createdAt: now,
        updatedAt: now,
      });
      keepRecent([process, ...get().localProcesses]);
      pushProcessToRemote(process);
      logProcessEvent(process, 'started');
      return id;
    },

    setTitle(id: string, title: string): void {
      const process = find(id);
      if (!process || process.title === title) return;
      const changed = changedProcess(process, { title }, Date.now());
      // The title can wait for the delayed local write, while the other devices are told at once.
      keepStep(changed);
      pushProcessToRemote(changed);
    },

    setOwner(id: string, documentId: string | null = null): void {
      const process = find(id);
      if (!process || process.documentId === documentId) return;
      // Owner and origin are both worked out anew from the same document, so they can't point to
      // different notes. Null takes the process away from its note.
      const owner = ownerFromDocumentId(documentId);
      const entityOrigin = captureProcessEntityOrigin({ documentId, fallbackTitle: process.title });
      const changed = changedProcess(process, { owner, entityOrigin }, Date.now());
      keep(withChanged(changed));
      pushProcessToRemote(changed);
      logProcessEvent(changed, 'owner updated');
    },

    setProgress(id: string, done: number, total?: number, stageLabelKey?: string): void {
      const process = find(id);
      if (!process) return;
      // A report without a total keeps the known one: at 5 of 10, a call with just 6 means 6 of
      // 10, so 60%.
      const whole = total ?? process.total;
      const progress = buildProcessProgress(done, whole, progressPercent(done, whole));
      const stage = stageLabelKey ?? process.stageLabelKey;
      // Repeated reports stop here, before they cost a write, a message to other devices or a line
      // in the log.
      if (stage === process.stageLabelKey && isSameProgress(progress, process)) return;
      const changed = changedProcess(process, { progress, stageLabelKey: stage }, Date.now());
      keepStep(changed);
      pushProcessThrottled(changed, false);
      if (isNotableProgress(process, changed)) logProcessEvent(changed, 'progress updated');
    },

    setStatus(id: string, status: ProcessStatus, stageLabelKey?: string): void {
      const process = find(id);
      if (!process) return;
      const stage = stageLabelKey ?? process.stageLabelKey;
      const isSame = status === process.status && stage === process.stageLabelKey;
      // A call that repeats status and stage goes on only to clear an error that is left on a
      // process which hasn't failed.
      if (isSame && (status === 'failed' || process.error === null)) return;
      // A retry is told by its 100%: the process had failed or was canceled, was full, and runs
      // again, so it counts from 0. One that stands at 40% then gets no new progress here.
      const isRetry =
        (process.status === 'failed' || process.status === 'canceled') && status === 'running' && process.pct === 100;
      const changes = {
        status,
        stageLabelKey: stage,
        error: status === 'failed' ? process.error : null,
        ...(isRetry && { progress: { done: 0, total: 0, pct: 0 } }),
      };
      const changed = changedProcess(process, changes, Date.now());
      // A new stage alone is a step and is written later. A new status is written at once and also
      // prunes the controls.
      if (status === process.status) keepStep(changed);
      else keep(withChanged(changed));
      pushProcessThrottled(changed, status !== process.status);
      logProcessEvent(changed, `status changed to ${status}`, status === 'failed' ? 'error' : 'info');
    },

    complete(id: string, stageLabelKey?: string): void {
      const process = find(id);
      // Even for an unknown id the retention runs over the list and the result is stored.
      if (!process) return keepRecent(get().localProcesses);
      const { status, title, total, stageLabelKey: current } = process;
      // `completionStage` gives out a doubt just once and afterwards returns the stage it was
      // handed. Without this check, completing a second time would replace the quality stage with
      // the plain one.
      const keepsStage = status === 'completed' && isQualityStage(current);
      const stage = keepsStage ? current : (completionStage(id, title, stageLabelKey) ?? current);
      // Work that ends early counts as whole: 3 of 4 becomes 4 of 4. With a total of 0 it is 0 of
      // 0, and still 100%.
      const progress = { done: total, total, pct: 100 };
      const changed = changedProcess(process, { status: 'completed', stageLabelKey: stage, progress }, Date.now());
      keepRecent(withChanged(changed));
      pushProcessToRemote(changed);
      logProcessEvent(changed, 'completed', 'success');
    },

    fail(id: string, error: string | null, stageLabelKey?: string): void {
      const process = find(id);
      if (!process) return;
      const changes = {
        status: 'failed',
        error: tellingError(process.error, error),
        stageLabelKey: stageLabelKey ?? process.stageLabelKey,
      } as const;
      const changed = changedProcess(process, changes, Date.now());
      keepRecent(withChanged(changed));
      pushProcessToRemote(changed);
      logProcessEvent(changed, 'failed', 'error');
      // The stage from before is handed over on its own, because `changed` may already carry the
      // stage given for the failure.
      reportProcessFailure(changed, process.stageLabelKey);
    },

    /** Takes the record of a job that is kept elsewhere: in another window, in the desktop host, or in a feature's own list. */
    upsertExternal(fields: ExternalProcess): void {
      const { id, type, status } = fields;
      if (!id || !isProcessType(type) || !isProcessStatus(status)) return;
      markProcessStartedHere(id);
      const incoming = materializeLocalProcess({ ...fields, type, status });
      const existing = find(id);
      if (!existing) {
        keepRecent([incoming, ...get().localProcesses]);
        pushProcessToRemote(incoming);
        return logProcessEvent(incoming, 'started');
      }
      // The two checks differ: `isStale` weighs time and progress, while `reopens` refuses even a
      // newer report. To run an ended process again, a feature has to call `setStatus`.
      if (isStale(incoming, existing) || reopens(incoming, existing)) return;
      // An `owner` that is given counts as known, a `documentId` of null doesn't. So a report that
      // names neither leaves the process with the note it belongs to.
      const knowsOwner = fields.owner !== undefined || fields.documentId != null;
      const merged = materializeLocalProcess({
        ...incoming,
        events: incoming.events ?? existing.events,
        ...(!knowsOwner && { owner: existing.owner, entityOrigin: incoming.entityOrigin ?? existing.entityOrigin }),
      });
      if (merged.status === existing.status) keepStep(merged);
      else keep(withChanged(merged));
      pushProcessToRemote(merged);
      const tone = OUTCOME_TONES[merged.status] ?? 'info';
      if (merged.status !== existing.status) logProcessEvent(merged, `status changed to ${merged.status}`, tone);
      else if (isNotableProgress(existing, merged)) logProcessEvent(merged, 'progress updated', tone);
    },

    appendEvent(id: string, event: Partial<ProcessEvent>): void {
      const process = find(id);
      const now = Date.now();
      const line = normalizeProcessEvent(event, new Date(now).toISOString());
      if (!process || !line) return;
      const changed = withProcessEvent(process, line, now);
      keepStep(changed);
      // A tick is kept among the events of the process but stays out of the log, which it would
      // flood.
      if (!TICKS.test(line.message)) logProcessEvent(changed, line.message, line.tone, line.detail);
    },

    /** Ends what doesn't end by itself. */
    forceEnd(id: string, error: string = PROCESS_FORCE_ENDED_SENTINEL): void {
      const process = find(id);
      // A process that has ended keeps its outcome, so a late call can't turn completed into
      // canceled.
      if (!process || isTerminalProcessStatus(process.status)) return;
      const changed = changedProcess(process, { status: 'canceled', error }, Date.now());
      keep(withChanged(changed));
      pushProcessToRemote(changed);
      logProcessEvent(changed, 'canceled', 'warning');
    },

    // Takes the process away whatever its status, and calls none of its controls.
    remove: (id: string) => drop([id]),
    clearFinished: () =>
      drop(
        get()
          .localProcesses.filter(({ status }) => isTerminalProcessStatus(status))
          .map(({ id }) => id),
      ),

    /** The process may still be to come. What is given as undefined is taken away. */
    setProcessActions(id: string, actions: ProcessActions): void {
      // Controls live in the store alone; they are neither written nor sent. If an id has no
      // process, dock entry or run by the next `keep`, its controls are pruned.
      set({ processActions: withActions(get().processActions, id, actions) });
    },
    clearProcessActions: (id: string) => set({ processActions: withoutKeys(get().processActions, [id]) }),

    expireStaleQueuedDictations(): void {
      const { processes, changed } = expireStaleDictations(get().localProcesses, Date.now());
      // The store calls this every 30 seconds, so a round that finds nothing must not write or
      // wake subscribers.
      if (changed.length === 0) return;
      keep(processes);
      for (const process of changed) {
        // The error tells the two cases apart: with the sentinel the dictation never got to
        // recording, with another error it was cut short.
        const hasBegun = process.error !== PROCESS_DICTATION_NOT_STARTED_SENTINEL;
        pushProcessToRemote(process);
        logProcessEvent(process, hasBegun ? 'interrupted' : 'failed before audio capture', 'warning');
      }
    },
  };
}

/** These come many times a second. */
const TICKS = /interim text|voice level|audio tick|heartbeat/i;

/**
 * Statuses that aren't listed are logged as `info`.
 */
const OUTCOME_TONES: Partial<Record<ProcessStatus, NotificationTone>> = { failed: 'error', completed: 'success' };

/** The same failure may be told twice, once with its code and once without. The one with the code says more. */
function tellingError(current: string | null, next: string | null): string | null {
  if (next === null) return current;
  // With `Too slow (RESULT_TIMEOUT)` known, a new `Too slow` equals it without the code, so the
  // known one stays. Different words replace it.
  const isSameWithoutCode = current !== null && next !== '' && stripProcessErrorCode(current) === next.trim();
  return isSameWithoutCode ? current : next;
}

/** A late message about an earlier state. That the work has ended is news at any time. */
function isStale(incoming: LocalProcess, existing: LocalProcess): boolean {
  const [time, known] = [processTime(incoming), processTime(existing)];
  const isEnd = isTerminalProcessStatus(incoming.status) && !isTerminalProcessStatus(existing.status);
  // More progress outweighs an older time: against 5 done, a late report of 6 is taken and one of
  // 4 is not.
  const hasProgress = incoming.done > existing.done || incoming.pct > existing.pct;
  // Times are compared only when both are above 0; otherwise the report is never held to be stale.
  return time > 0 && known > 0 && time < known && !hasProgress && !isEnd;
}

/**
 * From one ended status to another is allowed, as from canceled to completed; only the way back to
 * unfinished work is closed.
 */
function reopens(incoming: LocalProcess, existing: LocalProcess): boolean {
  return isTerminalProcessStatus(existing.status) && !isTerminalProcessStatus(incoming.status);
}
