/**
 * Where the list of processes survives a restart: local storage, one list for each account. Starts and ends are written at
 * once; steps on the way wait up to a second, or until the page is hidden. Storage that refuses loses nothing that is in memory.
 */
import {
  migrateScreenTranslatorImport,
  migrateV1ProcessRow,
  normalizeInterruptedProcess,
} from '@/domain/processes/process-migration';
import {
  type LocalProcess,
  materializeLocalProcess,
  PROCESS_LIST_LIMIT,
  toCanonicalProcess,
} from '@/domain/processes/process-record';
import { applyProcessRetention, closeAfterRestart, expireStaleDictations } from '@/domain/processes/process-rules';
import { fieldsOf, listOf, textsOf } from '@/domain/unknown-value';
import { useNotificationsStore } from '@/foundation/failures/notifications';
import { personFacingMessage } from '@/foundation/failures/person-facing';
import { reportError } from '@/foundation/failures/report-error';
import { translateNow } from '@/workspace/translate';
import { tryStorage } from '@/foundation/storage/try-storage';

type Processes = readonly LocalProcess[];

const PROCESSES_KEY = 'quenvarlis-local-processes-v2';
const FIRST_PROCESSES_KEY = 'quenvarlis-local-processes-v1';
const STARTED_HERE_KEY = 'quenvarlis.processes-started-here.v1';
/** Written by the import of documents. */
const DOCUMENT_JOBS_KEY = 'quenvarlis.document-jobs.v1';

const WRITE_AFTER_MS = 1_000;
const IDLE_TIMEOUT_MS = 500;

let identity: string | null = null;

export function processStorageIdentity(): string | null {
  return identity;
}

/** Whose processes are read and written from now on. Without an account nothing is. */
export function setProcessStorageIdentity(accountId: string | null): void {
  flushLocalProcesses();
  identity = accountId?.trim() || null;
  isRefused = false;
  markedHere.clear();
  removedProcesses.clear();
  // Earlier versions had one list for everybody.
  for (const key of [PROCESSES_KEY, FIRST_PROCESSES_KEY]) tryStorage(() => localStorage.removeItem(key));
}

function scopedKey(key: string): string {
  return `${key}:account:${encodeURIComponent(identity ?? '')}`;
}

// Writing

let waiting: Processes | null = null;
let timer: ReturnType<typeof setTimeout> | undefined;
let isRefused = false;

export function persistLocalProcesses(processes: Processes): void {
  clearTimeout(timer);
  timer = undefined;
  waiting = null;
  if (identity === null) return;
  try {
    localStorage.setItem(scopedKey(PROCESSES_KEY), `[${processes.map(textOf).join()}]`);
    isRefused = false;
  } catch (failure) {
    return tellRefusal(failure);
  }
  tryStorage(() => localStorage.removeItem(scopedKey(FIRST_PROCESSES_KEY)));
}

/** A list is written as often as one of its processes changes, and most of them never change again. */
const texts = new WeakMap<LocalProcess, string>();

function textOf(process: LocalProcess): string {
  const text = texts.get(process) ?? JSON.stringify(toCanonicalProcess(process));
  texts.set(process, text);
  return text;
}

/** Tells the person once that the list can't be stored, until storage takes it again. */
function tellRefusal(failure: unknown): void {
  if (!isRefused) reportError('processes.persist', failure, { message: translateNow('processes.notKept') });
  isRefused = true;
}

/** For changes of which a few may be lost. A long list takes a moment to write, so that waits until nobody types. */
export function persistLocalProcessesSoon(processes: Processes): void {
  waiting = processes;
  timer ??= setTimeout(() => {
    if ('requestIdleCallback' in window) requestIdleCallback(flushLocalProcesses, { timeout: IDLE_TIMEOUT_MS });
    else flushLocalProcesses();
  }, WRITE_AFTER_MS);
}

export function flushLocalProcesses(): void {
  if (waiting) persistLocalProcesses(waiting);
}

// What was started here

const MOST_STARTED_HERE = 2 * PROCESS_LIST_LIMIT;

/** Those that the person has removed on this page: what another window or the cloud still lists must not bring them back. */
export const removedProcesses = new Set<string>();

/** Those that this page has marked, whether storage took them or not. */
const markedHere = new Set<string>();

/** Remembers that this client runs the process, and no other device. */
export function markProcessStartedHere(id: string): void {
  removedProcesses.delete(id);
  if (identity === null || markedHere.has(id)) return;
  markedHere.add(id);
  const ids = startedHere() ?? [];
  if (!ids.includes(id)) writeStartedHere([...ids, id].slice(-MOST_STARTED_HERE));
}

/** True for what this page has started itself. */
export function isProcessOfThisPage(id: string): boolean {
  return markedHere.has(id);
}

export function wasProcessStartedHere(id: string): boolean {
  return markedHere.has(id) || (startedHere()?.includes(id) ?? false);
}

/** Null while the account has no such list. */
function startedHere(): readonly string[] | null {
  if (identity === null) return null;
  try {
    const text = localStorage.getItem(scopedKey(STARTED_HERE_KEY));
    const ids: unknown = text === null ? null : JSON.parse(text);
    if (ids === null) return null;
    return textsOf(ids);
  } catch (failure) {
    const notice = { message: personFacingMessage(failure), context: 'processes.startedHere' };
    useNotificationsStore.getState().push(notice, 'error');
    return [];
  }
}

function writeStartedHere(ids: readonly string[]): void {
  try {
    localStorage.setItem(scopedKey(STARTED_HERE_KEY), JSON.stringify(ids));
  } catch (failure) {
    tellRefusal(failure);
  }
}

// Reading

/** The account's processes. Those that this client was running when it closed have the status that is true now. */
export function loadLocalProcesses(): Processes {
  if (identity === null) return [];
  flushLocalProcesses();
  return tryStorage(readProcesses) ?? [];
}

function readProcesses(): Processes {
  const now = Date.now();
  const time = new Date(now).toISOString();
  const ownIds = startedHere();
  if (ownIds === null) writeStartedHere([]);

  const first = storedList(FIRST_PROCESSES_KEY);
  // Of two with one id, the one in the newer list holds.
  const stored = processesFrom([...first, ...storedList(PROCESSES_KEY)], time);

  const mended = [...stored.values()].map(normalizeInterruptedProcess).map(migrateScreenTranslatorImport);
  const { processes } = expireStaleDictations(applyProcessRetention(mended, now), now);
  const documentJobs = new Set(storedList(DOCUMENT_JOBS_KEY).flatMap(processOfDocumentJob));
  const closed = processes.map((process) => {
    const runsElsewhere = ownIds !== null && !ownIds.includes(process.id);
    return closeAfterRestart(process, { runsElsewhere, hasDocumentJob: documentJobs.has(process.id) }, now);
  });

  const kept = applyProcessRetention(closed, now);
  const isStored = kept.length === stored.size && kept.every((process) => stored.get(process.id) === process);
  if (first.length > 0 || !isStored) persistLocalProcesses(kept);
  return kept;
}

/** Reads stored processes, by id. */
function processesFrom(rows: readonly unknown[], now: string): ReadonlyMap<string, LocalProcess> {
  const read = rows.flatMap((row) => migrateV1ProcessRow(row, now) ?? []);
  return new Map(read.map((process) => [process.id, materializeLocalProcess(process)]));
}

/** Hears of the list whenever another window has written it. What `merge` gives takes the place of what waits to be written here. */
export function followStoredProcesses(merge: (stored: ReadonlyMap<string, LocalProcess>) => Processes): void {
  window.addEventListener('storage', ({ key, newValue }) => {
    if (identity === null || key !== scopedKey(PROCESSES_KEY)) return;
    // A third window may have written since, without knowing what stood here.
    const merged = merge(processesFrom(readList(newValue), new Date().toISOString()));
    if (waiting) waiting = merged;
  });
}

function storedList(key: string): readonly unknown[] {
  return readList(tryStorage(() => localStorage.getItem(scopedKey(key))));
}

function readList(text: string | null | undefined): readonly unknown[] {
  return listOf(tryStorage<unknown>(() => JSON.parse(text ?? '[]')));
}

function processOfDocumentJob(job: unknown): string[] {
  const { processId, jobId } = fieldsOf(job);
  return typeof processId === 'string' && processId !== '' && jobId ? [processId] : [];
}

setProcessStorageIdentity(null);
