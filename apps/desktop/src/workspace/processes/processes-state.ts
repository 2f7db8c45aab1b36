/** What the processes store holds: the list of processes, what a person can do with them, the dock, and the queue of runs. */
import { isTerminalProcessStatus, type LocalProcess, type ProcessStatus } from '@/domain/processes/process-record';
import { type ActionsById, actionsAfterEnd, type Control, type ProcessActions } from './process-actions';

export interface ProcessesFields {
  readonly processIdentity: string | null;
  /** Newest first when a process came or ended; one that only changed keeps its place. */
  readonly localProcesses: readonly LocalProcess[];
  /** By the id of the process. An entry of the dock or a run that has no process goes by its own. */
  readonly processActions: ActionsById;
  readonly dockEntities: ReadonlyMap<string, DockEntry>;
  readonly dockOrder: readonly string[];
  readonly maxConcurrency: number;
  /** The ids of the runs that have started. */
  readonly activeRuns: readonly string[];
  readonly runQueue: readonly QueuedRun[];
  readonly globalPaused: boolean;
}

export interface ProcessesPorts {
  readonly get: () => ProcessesFields;
  readonly set: (change: Partial<ProcessesFields>) => void;
}

export type DockStatus = 'starting' | 'finishing' | Exclude<ProcessStatus, 'queued'>;

export function isEndedInDock(status: DockStatus): boolean {
  return status === 'completed' || status === 'failed' || status === 'canceled';
}

/** A job in the dock, where people watch what runs now. */
export interface DockEntry {
  /** That of the process, where one stands behind it. */
  readonly id: string;
  /** Names the icon. */
  readonly kind: string;
  readonly status: DockStatus;
  readonly label: string;
  readonly sublabel?: string;
  /** From 0 to 1; missing where nobody knows how much there is to do. */
  readonly progress?: number;
  readonly done: number;
  readonly total: number;
  /** In milliseconds. */
  readonly startedAt: number;
  readonly updatedAt: number;
  readonly error?: string | null;
}

/** An entry as screens get it, with its controls. */
export interface DockEntity extends DockEntry, ProcessActions {}

export interface QueuedRun {
  readonly id: string;
  readonly kind: string;
  readonly label: string;
  /** Starts the work. Whoever does it calls `releaseRun` at its end, also when it failed. */
  readonly run: Control;
  readonly enqueuedAt: number;
}

/** How many queued runs work at once. */
export const DEFAULT_MAX_CONCURRENCY = 8;

/** All but the chosen concurrency, which outlives a change of account. */
export const NO_PROCESSES: Omit<ProcessesFields, 'maxConcurrency'> = {
  processIdentity: null,
  localProcesses: [],
  processActions: new Map(),
  dockEntities: new Map(),
  dockOrder: [],
  activeRuns: [],
  runQueue: [],
  globalPaused: false,
};

export function processById({ localProcesses }: ProcessesFields, id: string): LocalProcess | undefined {
  return localProcesses.find((process) => process.id === id);
}

/** Adds to a change the controls that are left after it. */
export function pruneProcessActions(
  state: ProcessesFields,
  change: Partial<ProcessesFields>,
): Partial<ProcessesFields> {
  const next = { ...state, ...change };
  const { processActions } = next;
  const statuses = new Map(next.localProcesses.map(({ id, status }) => [id, status]));
  const left = [...processActions].flatMap(([id, own]) => {
    const status = statuses.get(id);
    if (status === undefined) return hasEntryOrRun(next, id) ? [[id, own] as const] : [];
    return [[id, isTerminalProcessStatus(status) ? actionsAfterEnd(own) : own] as const];
  });
  const isSame = left.length === processActions.size && left.every(([id, own]) => own === processActions.get(id));
  return isSame ? change : { ...change, processActions: new Map(left) };
}

function hasEntryOrRun({ dockEntities, activeRuns, runQueue }: ProcessesFields, id: string): boolean {
  return dockEntities.has(id) || activeRuns.includes(id) || runQueue.some((run) => run.id === id);
}

export function withoutKeys<Value>(
  map: ReadonlyMap<string, Value>,
  keys: readonly string[],
): ReadonlyMap<string, Value> {
  return keys.some((key) => map.has(key)) ? new Map([...map].filter(([key]) => !keys.includes(key))) : map;
}

/** Tells when it was made, and is unique. */
export function timedId(prefix: string): string {
  return `${prefix}-${Date.now()}-${Math.random().toString(36).slice(2, 8).padEnd(6, '0')}`;
}
