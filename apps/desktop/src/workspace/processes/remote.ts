/**
 * Keeps the processes of some kinds in step with the reactive backend, so that a person's other devices list them, too. Nobody
 * waits for it, and what it can't do never touches the list here. An answer for an earlier account does nothing.
 */
import {
  buildProcessProgress,
  isMirroredProcessType,
  isProcessStatus,
  isProcessType,
  isTerminalProcessStatus,
  type LocalProcess,
  materializeLocalProcess,
  noteEntityOrigin,
  normalizeProcessEntityOrigin,
  PROCESS_LIST_LIMIT,
  processTime,
} from '@/domain/processes/process-record';
import { migrateScreenTranslatorImport, normalizeInterruptedProcess } from '@/domain/processes/process-migration';
import { applyProcessRetention, DAY_MS, isProcessStalled, stalledProcess } from '@/domain/processes/process-rules';
import { reportError } from '@/foundation/failures/report-error';
import { processesBackend, type RemoteProcessPatch, type RemoteProcessRow } from './processes-backend';
import { type ProcessesFields, type ProcessesPorts, pruneProcessActions } from './processes-state';
import { persistLocalProcesses, processStorageIdentity, removedProcesses, wasProcessStartedHere } from './storage';

/** The account whose processes are kept in step; null while none are. */
let account: string | null = null;
/** Grows whenever the account changes, so that late answers are known as such. */
let generation = 0;
/** Failures repeat as long as the network is away; the person hears of the first. */
let isFailureTold = false;

/** When each import was last sent: they move on many times a second. */
const importsSentAt = new Map<string, number>();
const IMPORT_INTERVAL_MS = 10_000;
/** Reading aloud moves on all the time, and other devices only show whether it goes on. */
const readingStatuses = new Map<string, string>();

export function isProcessRemoteSyncOn(): boolean {
  return account !== null && account === processStorageIdentity();
}

export function remoteProcesses(ports: ProcessesPorts) {
  const syncFromServer = async (): Promise<void> => {
    const owner = account;
    if (owner === null) return;
    await call('processes.syncFromServer', owner, async (isCurrent) => {
      const answer = await processesBackend.list(owner, { limit: PROCESS_LIST_LIMIT });
      if (!isCurrent() || ports.get().processIdentity !== owner) return;
      const rows = answer.filter((row) => row.user_id === owner && !removedProcesses.has(row.id));
      for (const process of takeRows(ports, rows)) pushProcessToRemote(process);
    });
  };

  return {
    setRemoteSync(enabled: boolean): void {
      const next = enabled ? processStorageIdentity() : null;
      if (next === account) return;
      generation += 1;
      account = next;
      isFailureTold = false;
      importsSentAt.clear();
      readingStatuses.clear();
      if (next !== null) void syncFromServer();
    },
    syncFromServer,
  };
}

/** Reports the first of several failures in a row. `isCurrent` is false once the account has changed. */
async function call(
  context: string,
  owner: string,
  run: (isCurrent: () => boolean) => Promise<unknown>,
): Promise<boolean> {
  const begun = generation;
  const isCurrent = () => begun === generation && owner === processStorageIdentity();
  try {
    await run(isCurrent);
    if (isCurrent()) isFailureTold = false;
    return true;
  } catch (failure) {
    if (isCurrent() && !isFailureTold) {
      isFailureTold = true;
      reportError(context, failure);
    }
    return false;
  }
}

// Sending

export function pushProcessToRemote(process: LocalProcess): void {
  const { id, type, status } = process;
  const owner = account;
  if (owner === null || !isProcessRemoteSyncOn() || !isMirroredProcessType(type)) return;
  if (type === 'tts_read') {
    if (readingStatuses.get(id) === status) return;
    readingStatuses.set(id, status);
  }
  void call('processes.upsertRemote', owner, () => processesBackend.upsert(owner, id, patchOf(process))).then(
    (hasArrived) => {
      // Otherwise other devices would wait for the end of it for ever.
      if (!hasArrived && readingStatuses.get(id) === status) readingStatuses.delete(id);
    },
  );
}

/** For steps on the way. `forced` sends an import's, too, however soon after the last. */
export function pushProcessThrottled(process: LocalProcess, forced: boolean): void {
  if (process.type === 'note_import') {
    const now = Date.now();
    if (!forced && now - (importsSentAt.get(process.id) ?? -Infinity) < IMPORT_INTERVAL_MS) return;
    if (isTerminalProcessStatus(process.status)) importsSentAt.delete(process.id);
    else importsSentAt.set(process.id, now);
  }
  pushProcessToRemote(process);
}

export function deleteProcessFromRemote(id: string): void {
  const owner = account;
  if (owner === null || !isProcessRemoteSyncOn()) return;
  void call('processes.deleteRemote', owner, () => processesBackend.delete(owner, id));
}

function patchOf(process: LocalProcess): RemoteProcessPatch {
  const { type, title, status, stageLabelKey, done, total, pct, documentId, entityOrigin, error, updatedAt } = process;
  return {
    process_type: type,
    title,
    status,
    stage_label_key: stageLabelKey,
    done,
    total,
    pct,
    document_id: documentId,
    origin_module: entityOrigin?.module ?? null,
    origin_entity_type: entityOrigin?.entityType ?? null,
    origin_entity_id: entityOrigin?.entityId ?? null,
    origin_title: entityOrigin?.title ?? null,
    origin_path: entityOrigin?.path ?? null,
    error,
    completed_at: isTerminalProcessStatus(status) ? updatedAt : null,
  };
}

// Receiving

/** Merges the rows into the list, and gives the processes that the backend must hear of. */
function takeRows({ get, set }: ProcessesPorts, rows: readonly RemoteProcessRow[]): readonly LocalProcess[] {
  const now = Date.now();
  const { localProcesses, processActions } = get();
  const merged = mergeRemoteProcesses(localProcesses, rows, now);
  const { processes, toPush } = failStalledProcesses(merged, rows, processActions, now);
  set(pruneProcessActions(get(), { localProcesses: processes, ...prunedDock(get(), processes) }));
  persistLocalProcesses(processes);
  return toPush;
}

function mergeRemoteProcesses(
  local: readonly LocalProcess[],
  rows: readonly RemoteProcessRow[],
  now: number,
): readonly LocalProcess[] {
  const byId = new Map(local.map((process) => [process.id, process]));
  for (const row of rows) {
    const process = rowToLocalProcess(row);
    const known = byId.get(row.id);
    // The backend's clock may be ahead of this one.
    const hasEndedHere =
      known && isTerminalProcessStatus(known.status) && isActiveStatus(row.status) && wasProcessStartedHere(row.id);
    if (!process || hasEndedHere || (known && processTime(process) < processTime(known))) continue;
    // Its history never leaves the device that made it.
    byId.set(row.id, known?.events ? { ...process, events: known.events } : process);
  }
  return applyProcessRetention([...byId.values()], now);
}

/** Undefined for kinds and statuses that this version doesn't know. */
function rowToLocalProcess(row: RemoteProcessRow): LocalProcess | undefined {
  const { process_type: type, status, title } = row;
  if (!isProcessType(type) || !isProcessStatus(status)) return undefined;
  const origin = normalizeProcessEntityOrigin({
    entityType: row.origin_entity_type,
    entityId: row.origin_entity_id,
    title: row.origin_title,
    path: row.origin_path,
    module: row.origin_module,
  });
  const process = materializeLocalProcess({
    id: row.id,
    type,
    status,
    title,
    stageLabelKey: row.stage_label_key,
    progress: buildProcessProgress(Math.max(0, row.done ?? 0), Math.max(1, row.total ?? 1), row.pct ?? 0),
    documentId: row.document_id,
    entityOrigin: origin ?? noteEntityOrigin(row.document_id, title),
    createdAt: row.created_at,
    updatedAt: row.updated_at,
    error: row.error,
  });
  return migrateScreenTranslatorImport(normalizeInterruptedProcess(process));
}

interface StallCheck {
  readonly processes: readonly LocalProcess[];
  readonly toPush: readonly LocalProcess[];
}

/** Ends what nobody reports on any more, and finds what ended here without the backend's knowing. */
function failStalledProcesses(
  merged: readonly LocalProcess[],
  rows: readonly RemoteProcessRow[],
  actions: ProcessesFields['processActions'],
  now: number,
): StallCheck {
  const activeThere = new Set(rows.filter(({ status }) => isActiveStatus(status)).map(({ id }) => id));
  const toPush: LocalProcess[] = [];
  const processes = merged.map((process) => {
    if (!activeThere.has(process.id)) return process;
    const hasEnded = isTerminalProcessStatus(process.status);
    const runsHere = actions.has(process.id);
    if (!hasEnded && (runsHere || !hasGoneSilent(process, now))) return process;
    const ended = hasEnded ? process : stalledProcess(process, now);
    toPush.push(ended);
    return ended;
  });
  return { processes, toPush };
}

function isActiveStatus(status: string): boolean {
  return isProcessStatus(status) && !isTerminalProcessStatus(status);
}

/** Whether a process has been silent for too long. One from another device gets a day, for that may be offline. */
function hasGoneSilent(process: LocalProcess, now: number): boolean {
  return (
    isProcessStalled(process, now) && (isProcessStalled(process, now, DAY_MS) || wasProcessStartedHere(process.id))
  );
}

/** Leaves only the dock entries whose process goes on. */
function prunedDock(
  { dockEntities, dockOrder }: ProcessesFields,
  processes: readonly LocalProcess[],
): Partial<ProcessesFields> {
  const active = new Set(processes.filter(({ status }) => !isTerminalProcessStatus(status)).map(({ id }) => id));
  const left = dockOrder.filter((id) => active.has(id));
  if (left.length === dockOrder.length) return {};
  return { dockOrder: left, dockEntities: new Map([...dockEntities].filter(([id]) => active.has(id))) };
}
