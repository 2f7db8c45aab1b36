/** What the screens show of the processes: the feed of jobs, the top bar, the jobs of one note, and the dock. */
import {
  type CanonicalProcess,
  isTerminalProcessStatus,
  type LocalProcess,
  type ProcessOwner,
  processTime,
} from '@/domain/processes/process-record';
import { processDockEntity, withControls } from './dock';
import type { ActionsById } from './process-actions';
import { type DockEntity, isEndedInDock, type ProcessesFields } from './processes-state';

/** Every process, the one that changed last in front. */
export function selectJobsFeed<Process extends CanonicalProcess>(processes: readonly Process[]): readonly Process[] {
  return processes
    .map((process) => ({ process, time: processTime(process) }))
    .toSorted((one, other) => other.time - one.time)
    .map(({ process }) => process);
}

/** The work that belongs to a note, or to none. For its screen. */
export function selectProcessesByOwner<Process extends CanonicalProcess>(
  processes: readonly Process[],
  owner: ProcessOwner,
): readonly Process[] {
  const noteId = idOf(owner);
  return processes.filter((process) => idOf(process.owner) === noteId);
}

function idOf(owner: ProcessOwner): string | null {
  return owner.kind === 'note' ? owner.id : null;
}

export function selectTopbarActiveProcesses<Process extends CanonicalProcess>(
  processes: readonly Process[],
): readonly Process[] {
  return processes.filter(({ status }) => !isTerminalProcessStatus(status));
}

export function selectQueueState({ activeRuns, runQueue, maxConcurrency, globalPaused }: ProcessesFields) {
  return { running: activeRuns.length, queued: runQueue.length, maxConcurrency, globalPaused };
}

const NO_ENTITIES: ProcessesFields['dockEntities'] = new Map();

/** The entries of these ids, or else of all active processes. Those without an entry get one made of the process. */
export function selectActiveDockView(
  processes: readonly LocalProcess[],
  actions: ActionsById,
  ids: readonly string[] = [],
  entities = NO_ENTITIES,
): readonly DockEntity[] {
  const active = new Map(selectTopbarActiveProcesses(processes).map((process) => [process.id, process]));
  const wanted = ids.length > 0 ? ids : [...active.keys()];
  return wanted.flatMap((id) => {
    const entry = entities.get(id);
    if (entry) return isEndedInDock(entry.status) ? [] : [withControls(entry, actions.get(id))];
    const process = active.get(id);
    return process ? [processDockEntity(process, actions.get(id))] : [];
  });
}
