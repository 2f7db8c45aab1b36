/**
 * Offers the text of dictations in the middle of which the app was closed, where the host has kept their sound, and tells the jobs how
 * such sound becomes text.
 */
import { isInterruptedOnCloseError, PROCESS_DICTATION_KEPT_SENTINEL } from '@/domain/processes/process-record';
import { followAccount } from '@/foundation/account/account-action';
import { registerAccountSteps } from '@/foundation/account/account-session';
import { reportError } from '@/foundation/failures/report-error';
import { listRecoveryRecordings, type RecoveryRecording } from '@/recordings/audio/backup/recovery-recordings';
import type { NewTranscription } from '@/recordings/transcription/jobs/job-runs';
import { registerKeptSound } from '@/recordings/transcription/jobs/kept-sound';
import { useTranscriptionStore } from '@/recordings/transcription/jobs/transcription-store';
import { isEntityGone } from '@/workspace/entities/drafts/draft-gone-copy';
import { documentsBackend } from '@/workspace/notes/documents-backend';
import { useProcessesStore } from '@/workspace/processes/processes-store';

registerAccountSteps({
  retry: () => offerInterruptedDictations().catch((failure: unknown) => reportError('dictation.interrupted', failure)),
});

// Most windows never need it.
registerKeptSound(async (...call) => {
  const { transcribeActivityAudio } = await import('./recorded-take');
  return transcribeActivityAudio(...call);
});

async function offerInterruptedDictations(): Promise<void> {
  const isOurs = followAccount();
  const { localProcesses, upsertExternal, setProcessActions, remove } = useProcessesStore.getState();
  const interrupted = localProcesses.filter(
    ({ type, error }) => type === 'dictation' && isInterruptedOnCloseError(error),
  );
  const recordings = interrupted.length > 0 ? await listRecoveryRecordings() : [];
  if (!isOurs()) return;
  for (const process of interrupted) {
    const { id, title, documentId } = process;
    // One for each microphone. The host writes the id into their names.
    const own = recordings.filter(({ name, bytes }) => name.includes(id) && bytes > 0);
    if (own.length === 0) continue;
    // It stays as old as it is.
    upsertExternal({ ...process, status: 'failed', error: PROCESS_DICTATION_KEPT_SENTINEL });
    setProcessActions(id, {
      retry() {
        remove(id);
        return makeText(own, title, documentId);
      },
    });
  }
}

async function makeText(recordings: readonly RecoveryRecording[], title: string, noteId: string | null): Promise<void> {
  const { createRecordingJob } = useTranscriptionStore.getState();
  const destination = await destinationIn(noteId);
  for (const recording of recordings.toSorted((one, other) => one.mtimeMs - other.mtimeMs)) {
    await createRecordingJob({ recording }, title, { diarization: false, ...destination });
  }
}

/** The note for a dictated text. If it was deleted meanwhile, the text gets a note of its own. */
async function destinationIn(id: string | null): Promise<Pick<NewTranscription, 'destination'>> {
  if (id === null) return {};
  const isThere = await documentsBackend.get(id).then(
    ({ archived_at: archivedAt }) => archivedAt === undefined,
    (failure: unknown) => !isEntityGone(failure, 'note'),
  );
  return isThere ? { destination: { kind: 'note', id } } : {};
}
