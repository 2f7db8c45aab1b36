/** Ends a dictation: with its text, or because nobody wants it any more. What was said stays on the disk in both cases. */
import { abortError } from '@quenvarlis/api-client';
import { isTerminalProcessStatus } from '@/domain/processes/process-record';
import { reportError } from '@/foundation/failures/report-error';
import { processById } from '@/workspace/processes/processes-state';
import { useProcessesStore } from '@/workspace/processes/processes-store';
import { recordCancelledDictation } from '../dictation-history';
import { NO_DICTATION } from './dictation-state';
import { finishTake } from './finish';
import { countTakeOutcome } from './outcome';
import { stopWatchingMicrophone } from './record-with';
import { type DictationTake, giveUpTake, show, type TakePorts } from './take';

const SHORTEST_TAKE_MS = 500;

export async function stopTake(ports: TakePorts): Promise<void> {
  const take = ports.shelf.current;
  if (!take || take.stop.signal.aborted || take.end.signal.aborted) return;
  if (take.parts.length === 0) return take.end.abort(abortError());
  // Nobody says anything between two presses of a button.
  if (Date.now() - take.startedAt < SHORTEST_TAKE_MS) return cancelTake(ports);
  take.stop.abort();
  stopWatchingMicrophone();
  show(ports, take, { status: 'processing', isStarting: false });
  take.process.stage('processes.stageDictationTranscribing');
  const { updateDock } = useProcessesStore.getState();
  updateDock(take.process.id, { status: 'finishing', canStop: false, canCancel: false });
  // Another microphone may just be opening.
  await take.switching;
  take.finishing = finishTake(ports, take);
  await take.finishing;
}

/** Settles when the recording is saved. */
export async function cancelTake(ports: TakePorts): Promise<void> {
  const take = ports.shelf.current;
  ports.shelf.current = null;
  ports.set(NO_DICTATION);
  if (!take) return;
  const { isCounted, parts } = take;
  if (isCounted) clearProcess(take);
  if (!ports.shelf.open.has(take)) return;
  giveUpTake(ports, take);
  // A start ends itself, and a take that has failed is at its end.
  if (isCounted || parts.length === 0) return;
  stopWatchingMicrophone();
  countTakeOutcome(take, { kind: 'cancelled' });
  take.process.cancel();
  try {
    await keepCancelled(take);
  } catch (failure) {
    reportError('dictation.cancelRecovery', failure);
  } finally {
    take.capture?.finish();
  }
}

/** Cancels the process of a take that is given up, or removes it from the dock if it has ended. */
export function clearProcess(take: DictationTake): void {
  if (!cancelProcess(take)) useProcessesStore.getState().removeDock(take.process.id);
}

/** False for one that has ended. */
export function cancelProcess({ process }: DictationTake): boolean {
  const status = processById(useProcessesStore.getState(), process.id)?.status;
  const isOpen = status !== undefined && !isTerminalProcessStatus(status);
  if (isOpen) process.cancel();
  return isOpen;
}

async function keepCancelled({ parts, owner }: DictationTake): Promise<void> {
  for (const part of parts) {
    const { saved } = await part.end();
    await recordCancelledDictation(await saved, owner);
  }
}
