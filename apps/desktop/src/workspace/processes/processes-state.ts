/** What the processes store holds: the list of processes, what a person can do with them, the dock, and the queue of runs. */
import { isTerminalProcessStatus, type LocalProcess, type ProcessStatus } from '@/domain/processes/process-record';

export interface ProcessesFields {
  readonly processIdentity: string | null;
  /** Newest first when a process came or ended; one that only changed keeps its place. */
  readonly localProcesses: readonly LocalProcess[];
  /** By the id of the process. */
  readonly processActions: ActionsById;
  readonly dockEntities: ReadonlyMap<string, DockEntity>;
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

type Control = () => unknown;

/** The live controls that the feature behind a process offers. They are never stored. */
export interface ProcessActions {
  readonly pause?: Control;
  readonly resume?: Control;
  readonly stop?: Control;
  readonly cancel?: Control;
  readonly retry?: Control;
  /** Opens what the work is about, or its result. */
  readonly navigate?: Control;
  readonly canPause?: boolean;
  readonly canResume?: boolean;
  readonly canStop?: boolean;
  readonly canCancel?: boolean;
}

export type ActionsById = ReadonlyMap<string, ProcessActions>;

export type DockStatus = 'starting' | 'finishing' | Exclude<ProcessStatus, 'queued'>;

export function isEndedInDock(status: DockStatus): boolean {
  return status === 'completed' || status === 'failed' || status === 'canceled';
}

/** A job in the dock, where people watch what runs now. */
export interface DockEntity extends ProcessActions {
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

export interface QueuedRun {
  readonly id: string;
  readonly kind: string;
  readonly label: string;
  /** Starts the work. Whoever does it calls `releaseRun` at its end, also when it failed. */
  readonly run: Control;
  readonly pause?: Control;
  readonly resume?: Control;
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

/** Of ended work only the way to its result and the retry are left. The same map comes back when nothing changes. */
export function pruneProcessActions(processes: readonly LocalProcess[], actions: ActionsById): ActionsById {
  const statuses = new Map(processes.map(({ id, status }) => [id, status]));
  let isSame = true;
  const pruned = [...actions].flatMap(([id, own]) => {
    const status = statuses.get(id);
    const { retry, navigate, ...live } = own;
    const isOver = status !== undefined && isTerminalProcessStatus(status) && Object.keys(live).length > 0;
    if (status !== undefined && !isOver) return [[id, own] as const];
    isSame = false;
    return status === undefined ? [] : [[id, { ...(retry && { retry }), ...(navigate && { navigate }) }] as const];
  });
  return isSame ? actions : new Map(pruned);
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
