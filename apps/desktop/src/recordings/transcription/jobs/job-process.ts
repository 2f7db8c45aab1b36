/** Shows jobs in the list of processes, in the dock and at their blocks in notes, and gives each its buttons there. */
import { openNoteOnNotesPage } from '@/foundation/screens/open-on-page';
import { isNoSpeechError } from '@/recordings/transcription/no-speech';
import type { ProcessActions } from '@/workspace/processes/process-actions';
import { processById } from '@/workspace/processes/processes-state';
import { useProcessesStore } from '@/workspace/processes/processes-store';
import { registerProcess } from '@/workspace/processes/register-process';
import {
  canCancel,
  canPause,
  jobStageLabelKey,
  processIdOf,
  resolveTranscriptionJobProgress,
  type TranscriptionJob,
} from './job';

/** What does the work when a button is pressed. */
export interface JobControls {
  readonly pause: (id: string) => unknown;
  readonly resume: (id: string) => unknown;
  readonly cancel: (id: string) => unknown;
  readonly dismiss: (id: string) => unknown;
}

/**
 * Called anew for each use, so a line after a write reads the new state and not an older snapshot.
 */
const processes = useProcessesStore.getState;

export function showJobProcess(job: TranscriptionJob, controls: JobControls): void {
  const id = processIdOf(job);
  const { status, filename, documentId, error } = job;
  const stageLabelKey = jobStageLabelKey(job);
  const isEnded = status === 'completed' || status === 'canceled';
  // One that the person took off the list comes back when it goes on.
  if (!processById(processes(), id) || !processes().dockEntities.has(id)) {
    // A completed or canceled job isn't put on the list again, while a failed or paused one is.
    if (isEnded) return;
    registerProcess({ id, type: 'transcribe_file', title: filename, stageLabelKey, documentId, actions: {} });
  }
  // Repeated on each call, as a job may get its note only after its process was registered.
  if (documentId) processes().setOwner(id, documentId);
  if (status === 'completed') {
    // Without speech the process fails although the job is completed. Its buttons still follow the
    // job's status, so there is no retry.
    if (isNoSpeechError(error)) processes().fail(id, error ?? null, 'transcribe.failed');
    else processes().complete(id, stageLabelKey);
  } else if (status === 'failed' && job.connectionLostAt !== undefined) {
    // Has to be checked before the plain failure: a lost line shows as paused, and actionsOf
    // offers resume and cancel to match.
    processes().setStatus(id, 'paused', 'transcribe.waitingNetwork');
  } else if (status === 'failed') {
    processes().fail(id, error ?? null, stageLabelKey);
  } else if (status === 'paused' || status === 'canceled') {
    processes().setStatus(id, status, stageLabelKey);
  } else {
    // Only pending and processing are left here, so a file that waits for its turn shows as
    // running too.
    const { done, total } = resolveTranscriptionJobProgress(job);
    processes().setStatus(id, 'running', stageLabelKey);
    processes().setProgress(id, done, total, stageLabelKey);
  }
  offerJobControls(job, controls);
}

function offerJobControls(job: TranscriptionJob, controls: JobControls): void {
  processes().setProcessActions(processIdOf(job), { ...NO_ACTIONS, ...actionsOf(job, controls) });
}

/** For a job whose process another window shows. While it works there, nobody else can stop it. */
export function offerJobControlsHere(job: TranscriptionJob, controls: JobControls): void {
  // A pending job counts as well: the window where it waits holds its lock.
  const isAtWork = job.status === 'pending' || job.status === 'processing';
  if (isAtWork) processes().setProcessActions(processIdOf(job), NO_ACTIONS);
  else offerJobControls(job, controls);
}

/**
 * Spread beneath the buttons of a job, it names the absent ones as undefined: a paused job gets
 * resume and cancel, with pause, retry and dismiss undefined.
 */
const NO_ACTIONS: ProcessActions = {
  pause: undefined,
  resume: undefined,
  cancel: undefined,
  retry: undefined,
  dismiss: undefined,
};

function actionsOf(job: TranscriptionJob, controls: JobControls): ProcessActions {
  const { id, status, documentId, connectionLostAt } = job;
  const cancel = () => controls.cancel(id);
  const resume = () => controls.resume(id);
  switch (status) {
    case 'pending':
    case 'processing':
      return { ...(canPause(job) && { pause: () => controls.pause(id) }), ...(canCancel(job) && { cancel }) };
    case 'paused':
      return { resume, cancel };
    case 'failed':
      // Retry calls the same control as resume. After a lost line there is cancel in place of
      // dismiss.
      return connectionLostAt === undefined
        ? { retry: resume, dismiss: () => controls.dismiss(id) }
        : { resume, cancel };
    case 'completed':
      // Without a note there is nothing to open, so no button is offered.
      return documentId ? { navigate: () => openNoteOnNotesPage(documentId) } : {};
    case 'canceled':
      return {};
  }
}
