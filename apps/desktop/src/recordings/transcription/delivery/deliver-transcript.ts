/**
 * Brings a text that was heard to its place, once, however often it is tried: a section that is there already isn't written again.
 * Until then the job keeps the text.
 */
import { parseLocalMediaUrl } from '@host-shared/transcription-media';
import { isVaultId } from '@host-shared/vault-ids';
import { transcriptSourceLabel } from '@/domain/sound/transcription-provenance';
import { followAccount } from '@/foundation/account/account-action';
import {
  errorSummaryLine,
  isNetworkFailure,
  isTransientFailure,
  PersonFacingError,
} from '@/foundation/failures/person-facing';
import { logErrorOnly, reportError } from '@/foundation/failures/report-error';
import { noteServerAudioKept, storedAudioUrl } from '@/recordings/playback/server-audio';
import { buildPlainTranscriptSectionHtml, buildTranscriptSectionHtml } from '@/text/transcript/section-markdown';
import { diarizedTranscriptTurns, type TranscriptSegment } from '@/text/transcript/turns';
import { documentsBackend } from '@/workspace/notes/documents-backend';
import { useDocumentsStore } from '@/workspace/notes/documents-store';
import { rememberProcessBlock } from '@/workspace/processes/quality-notices';
import { useNotificationsStore } from '@/foundation/failures/notifications';
import { useBackgroundProcessingStore } from '../../inline-processing/background-store';
import { keepBlockWithoutSpeech } from '../../inline-processing/capture-controls';
import { draftSaverOf } from '../../inline-processing/draft-savers';
import { translateNow } from '../../translate';
import { processIdOf, targetNoteOf, type TranscriptionJob, type TranscriptionResult } from '../jobs/job';
import { tellOfLink } from '../links/link-notices';
import { fileForLocalSource } from '../media/local-media';
import { rememberTranscribedFile } from '../media/transcribed-files';
import { rememberFileNextSteps } from '../next-steps';
import { noSpeechError } from '../no-speech';
import { createTranscriptNote, nameUntitledNote, writeIntoNote } from './transcript-notes';

interface JobPorts {
  readonly find: (id: string) => TranscriptionJob | undefined;
  readonly change: (id: string, changes: Partial<TranscriptionJob>) => void;
  readonly written: () => Promise<void>;
}

export async function deliverTranscript(id: string, { find, change, written }: JobPorts): Promise<void> {
  const job = find(id);
  if (!job?.result || job.status === 'canceled') return;
  const isOurs = followAccount();
  const isWanted = () => isOurs() && find(id) !== undefined && find(id)?.status !== 'canceled';
  change(id, { status: 'processing', stage: 'finalizing' });
  // Whatever happens now, nobody has to listen to it again.
  await written();
  if (!isWanted()) return;
  const complete = (more: Partial<TranscriptionJob>) => change(id, { ...COMPLETED, endedAt: Date.now(), ...more });
  try {
    if (job.result.text.trim() === '') {
      endWithoutSpeech(job, (error) => complete({ error }));
      return;
    }
    change(id, { stage: 'saving' });
    const noteId = await bringToPlace(job, job.result, isWanted);
    if (!isWanted()) return;
    complete(noteId === null ? {} : { documentId: noteId });
    if (job.originalUrl) {
      tellOfLink('transcribe.notifyCompleted', job.originalUrl);
      noteServerAudioKept(job.audioUrl ?? '');
    }
    if (noteId !== null) await tellOfDelivery(job, job.result, noteId);
  } catch (failure) {
    if (!isWanted()) return;
    const isLineLost = isNetworkFailure(failure) || isTransientFailure(failure);
    change(id, {
      status: 'failed',
      stage: 'failed',
      failedStage: 'delivery',
      error: errorSummaryLine(failure),
      connectionLostAt: isLineLost ? (job.connectionLostAt ?? Date.now()) : undefined,
      // When the person asks for it again, any place in the note is better than none.
      ...(!isLineLost && { endIfSlotLost: true }),
    });
    if (isLineLost) logErrorOnly('transcription.loadResult', failure);
    else reportError('transcription.loadResult', failure);
  }
}

const COMPLETED = {
  status: 'completed',
  stage: 'completed',
  deliveryCompleted: true,
  error: null,
  connectionLostAt: undefined,
} as const;

/** Gives the note that has the text now; null where it is no note. */
async function bringToPlace(
  job: TranscriptionJob,
  { text, segments }: TranscriptionResult,
  isWanted: () => boolean,
): Promise<string | null> {
  const { id: jobId, destination, blockId, provenance, captureOptions, filename, folderId } = job;
  const processId = processIdOf(job);
  const audioUrl = storedAudioUrl(job.audioUrl);
  rememberProcessBlock(processId, blockId);
  const noteId = targetNoteOf(job);
  const speaker = translateNow('editor.meeting.speaker');
  const turns = diarizedTranscriptTurns(segments, captureOptions?.diarization ?? false, { speaker });
  const label = transcriptSourceLabel(provenance, filename, timedSegments(segments));
  const head = { label, blockId, provenance };

  const save = destination && draftSaverOf(destination);
  if (save) {
    // A note in the cloud names its recording itself, any other one in the section.
    const isNamedByNote = noteId !== null && !isVaultId(noteId) && !parseLocalMediaUrl(audioUrl ?? '');
    const meetingAudio = audioUrl && !isNamedByNote ? { sessions: [], audioUrl } : null;
    await save({ ...head, source: 'audio', meetingAudio, text, turns }, processId);
    if (noteId !== null && audioUrl && isNamedByNote && isWanted()) {
      await useDocumentsStore.getState().updateDocument(noteId, { audio_url: audioUrl, source_id: jobId });
    }
    return noteId;
  }
  if (destination?.kind === 'task' || destination?.kind === 'lead') {
    // Only an open editor can take it.
    throw new PersonFacingError(translateNow('draftState.openSourceToSave'));
  }
  const section =
    turns.length > 0
      ? buildTranscriptSectionHtml({ ...head, turns })
      : buildPlainTranscriptSectionHtml({ ...head, text });
  const transcript = { section, blockId, audioUrl, jobId };
  if (noteId === null) {
    return createTranscriptNote(transcript, { title: filename, folderId, requestId: destination?.id ?? jobId });
  }
  return writeIntoNote(noteId, transcript, { processId, endIfSlotLost: job.endIfSlotLost === true, isWanted });
}

const timedSegments = (segments: readonly TranscriptSegment[]) =>
  segments.map(({ start, end }) => ({ start: start ?? 0, end }));

/** Stores what else is known of a text that has arrived. The text is safe, so nothing of this fails the job. */
async function tellOfDelivery(
  job: TranscriptionJob,
  { text, segments }: TranscriptionResult,
  noteId: string,
): Promise<void> {
  const { blockId, provenance, audioUrl, originalUrl, captureOptions, filename, fileSample: sample } = job;
  const { language = 'auto', diarization = false } = captureOptions ?? {};
  rememberFileNextSteps(noteId, { blockId, provenance });
  const { original_file_name: name, size_bytes: size } = provenance ?? {};
  if (name && size) {
    const place = { entityType: 'note', entityId: noteId, title: filename } as const;
    rememberTranscribedFile({ name, size, sample }, place, { speakers: diarization, segments });
  }
  if (originalUrl) await nameUntitledNote(noteId, provenance?.remote_title_at_capture);
  try {
    await documentsBackend.createTranscription(noteId, {
      source: 'audio',
      block_id: blockId,
      language,
      diarization,
      text,
      segments,
      audio_url: storedAudioUrl(audioUrl),
      provenance,
    });
  } catch (failure) {
    reportError(`transcription.${originalUrl ? 'url' : 'file'}.persistSegments`, failure);
  }
}

/** Where a block stands for the job, the person can have the recording transcribed again from there. */
function endWithoutSpeech(job: TranscriptionJob, complete: (error: string) => void): void {
  const { inlineCapture, localSource, originalUrl, captureOptions } = job;
  const processId = processIdOf(job);
  const isShown = inlineCapture && useBackgroundProcessingStore.getState().entries.has(processId);
  // What is transcribed again from there would pass for a file.
  if (isShown && localSource && !originalUrl) {
    complete(noSpeechError('mediaBatch.noSpeech'));
    keepBlockWithoutSpeech(processId, () => fileForLocalSource(localSource), captureOptions);
    return;
  }
  complete(noSpeechError('mediaBatch.noSpeechNotice'));
  const message = translateNow('mediaBatch.noSpeechNotice');
  useNotificationsStore.getState().push({ message, context: 'transcription.noSpeech' }, 'warning');
}
