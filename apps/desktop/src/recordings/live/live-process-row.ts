/** The recording among all that runs in the background. */
import { translateNow } from '@/recordings/translate';
import { useProcessesStore } from '@/workspace/processes/processes-store';
import { registerProcess } from '@/workspace/processes/register-process';
import type { LiveState } from './live-state';

const STAGE = 'processes.stageLiveListening';

interface RecordingActions {
  readonly pause: () => unknown;
  readonly resume: () => unknown;
  /** Keeps what was recorded. */
  readonly stop: () => unknown;
}

/** Gives the id of its process. */
export function beginLiveProcessRow(
  { targetTitle, targetDocumentId }: Pick<LiveState, 'targetTitle' | 'targetDocumentId'>,
  { pause, resume, stop }: RecordingActions,
): string {
  const { id } = registerProcess({
    type: 'live_recording',
    title: titleOf(targetTitle),
    stageLabelKey: STAGE,
    documentId: targetDocumentId,
    dockKind: 'live',
    dockLabel: translateNow('live.title'),
    actions: { pause, resume, stop },
  });
  return id;
}

const titleOf = (noteTitle: string | null) => noteTitle?.trim() || translateNow('live.title');

/** Renames the process after its note. */
export function renameLiveProcess(id: string, noteTitle: string | null): void {
  useProcessesStore.getState().setTitle(id, titleOf(noteTitle));
}

/** Shows the progress by segments. How many are still to come isn't known. */
export function reportLiveProgress(id: string, segments: number): void {
  useProcessesStore.getState().setProgress(id, Math.max(1, segments), segments + 1, STAGE);
}

export function setLiveProcessStatus(id: string, status: 'running' | 'paused' | 'canceled'): void {
  useProcessesStore.getState().setStatus(id, status, STAGE);
}

export function finishLiveProcessRow(id: string, error: string | null = null): void {
  const { complete, fail } = useProcessesStore.getState();
  if (error === null) complete(id, STAGE);
  else fail(id, error, STAGE);
}
