/**
 * Turns a recording into text: on this computer, piece by piece, where its engine is on, and otherwise in the cloud. What the
 * engine can't do goes to the cloud only with the person's leave.
 */
import { translateNow } from '../../translate';
import { reportError } from '@/foundation/failures/report-error';
import { getDesktopBridge } from '@/foundation/host/desktop-bridge';
import type { TextKey } from '@/foundation/i18n/dictionary-parts';
import type { TranscriptionCaptureOptions } from '../jobs/job';
import type { TranscriptionCheckpoint } from './checkpoint';
import { type RouteOptions, transcribeFileInCloud, type TranscribedFile } from './cloud-route';
import { completeLocalSourceJob, type PreparedMedia, prepareLocalMediaSource } from './local-media';
import {
  assertCloudFallbackAllowed,
  isLanguageOfEngine,
  type LocalTranscriptionStatus,
  localSttUnavailable,
  refreshLocalTranscriptionStatus,
  runLocalTranscription,
  usualLanguageOfEngine,
} from './local-stt';

export interface FileJobOptions extends Omit<RouteOptions, 'beforeCloud'> {
  /** From 0 to 1. */
  readonly onPrepareProgress?: (share: number) => void;
  readonly onExecution?: (execution: TranscribedFile['execution'], audioSeconds: number, fallback: boolean) => void;
}

export async function transcribeFileJob(file: File, options: FileJobOptions): Promise<TranscribedFile> {
  const { checkpoint, capture, signal, checkOwner, onActivity, onPrepareProgress, onExecution } = options;
  const status = await refreshLocalTranscriptionStatus();
  checkOwner();

  let prepared: PreparedMedia | undefined;
  // Both routes share this one preparation, so a recording that the engine gave up on isn't
  // prepared again for the cloud. A preparation that failed leaves nothing behind and is tried
  // anew at the next call.
  const prepare = async () => {
    prepared ??= await prepareLocalMediaSource(file, {
      signal,
      onProgress(share) {
        onActivity?.();
        if (share !== undefined) onPrepareProgress?.(share);
      },
    });
    checkOwner();
    return prepared;
  };
  // Zero if nobody asked for the recording, as when a cloud job goes on whose number of pieces is
  // already known.
  const seconds = () => prepared?.pieces.reduce((sum, piece) => sum + piece, 0) ?? 0;

  // A job that was begun stays on its route, whatever the setting says now. Only a new one follows
  // the engine's switch.
  const isLocal = checkpoint ? checkpoint.execution === 'local' : status?.enabled === true;
  const language = checkpoint?.localLanguage ?? languageFor(capture, status);
  try {
    if (isLocal && !capture.diarization && isLanguageOfEngine(language)) {
      try {
        const heard = await transcribeHere(await prepare(), status?.admitted.file === true, { ...options, language });
        onExecution?.('local', seconds(), false);
        return heard;
      } catch (failure) {
        // A job that was given up or changed hands ends here, before the person is asked about the
        // cloud.
        checkOwner();
        await assertCloudFallbackAllowed({ cause: failure });
        reportError('transcription.local.file', failure, { message: translateNow('localSttFlow.unavailable') });
      }
    }
    const beforeCloud = () => assertCloudFallbackAllowed({ reason: whyNotHere(capture, language) });
    // A local checkpoint isn't passed on, since the server doesn't know its job id. The cloud then
    // starts from the beginning, even if the engine had finished some pieces.
    const sent = checkpoint?.execution === 'cloud' ? checkpoint : undefined;
    // A resumed cloud job isn't asked about here, but the client still calls the same check before
    // each request that brings work to the server.
    if (!sent) await beforeCloud();
    const isFallback = isLocal || sent?.fallback === true;
    const heard = await transcribeFileInCloud(prepare, isFallback, { ...options, checkpoint: sent, beforeCloud });
    onExecution?.('cloud', seconds(), isFallback);
    return heard;
  } finally {
    // Runs after success and failure alike, and only once neither route needs the recording any
    // more.
    await prepared?.release();
  }
}

/** The cloud finds out by itself, where it may help. */
function languageFor(
  { language }: TranscriptionCaptureOptions,
  status: LocalTranscriptionStatus | undefined,
): string | undefined {
  return language ?? (status?.cloudFallback ? undefined : usualLanguageOfEngine());
}

function whyNotHere({ diarization }: TranscriptionCaptureOptions, language: string | undefined): TextKey {
  if (diarization) return 'speakers.needCloud';
  return language ? 'localSttFlow.cloudDisabled' : 'localSttFlow.chooseLanguage';
}

interface HereOptions extends FileJobOptions {
  readonly language: string | undefined;
}

async function transcribeHere(
  media: PreparedMedia,
  isAdmitted: boolean,
  { checkpoint: resumed, language, signal, checkOwner, onCheckpoint, onStage, onActivity }: HereOptions,
): Promise<TranscribedFile> {
  const { sourceId, leaseId, pieces } = media;
  const {
    jobId = `local-${crypto.randomUUID()}`,
    localCompleted = 0,
    localText = [],
    localSegments = [],
  } = resumed ?? {};
  const audioUrlOf = getDesktopBridge()?.media?.localAudioUrl;
  // Each finished piece has exactly one text, even an empty one. A checkpoint with 3 pieces done
  // but 2 texts, or with more pieces than the recording has, can't be continued.
  const isWhole = localCompleted === localText.length && localCompleted <= pieces.length;
  const isSameFile = (resumed?.localSourceId ?? sourceId) === sourceId;
  // With all pieces done the engine has nothing left to do, so its admission no longer matters:
  // the loop is skipped and the stored texts are joined.
  const isReady = leaseId !== undefined && audioUrlOf && (isAdmitted || localCompleted === pieces.length);
  if (!language || !isWhole || !isSameFile || !isReady) throw localSttUnavailable();

  const audioUrl = String(await audioUrlOf(sourceId));
  let checkpoint: TranscriptionCheckpoint & Required<Pick<TranscriptionCheckpoint, 'localText' | 'localSegments'>> = {
    jobId,
    execution: 'local',
    audioUrl,
    localSourceId: sourceId,
    localLanguage: language,
    localCompleted,
    localText,
    localSegments,
  };
  await onCheckpoint(checkpoint);
  await media.bindJob(jobId);
  // With 2 of 5 pieces done, this runs indexes 2, 3 and 4, and stores 3, 4 and 5 as the count.
  for (let chunkIndex = localCompleted; chunkIndex < pieces.length; chunkIndex += 1) {
    checkOwner();
    onStage('processing', chunkIndex, pieces.length);
    const source = { sourceId, leaseId, chunkIndex };
    const request = { requestId: `${jobId}-${chunkIndex}`, flow: 'file', language, source };
    const { text, segments } = await runLocalTranscription(request, signal);
    // The job may have been given up while the engine worked; its late answer must not get into
    // the checkpoint.
    checkOwner();
    checkpoint = {
      ...checkpoint,
      localCompleted: chunkIndex + 1,
      localText: [...checkpoint.localText, text],
      localSegments: [...checkpoint.localSegments, ...segments],
    };
    // Stored before the next piece starts, so a break costs no more than the piece in progress.
    // Count, texts and segments change together, which the check at the start of a resumed run
    // relies on.
    await onCheckpoint(checkpoint);
    onActivity?.();
  }
  await completeLocalSourceJob(sourceId, jobId);
  // Silent pieces are left out only here. In the checkpoint they must stay, or the number of texts
  // would no longer match the count.
  const text = checkpoint.localText.filter((piece) => piece.trim() !== '').join('\n');
  return { text, segments: checkpoint.localSegments, audioUrl, execution: 'local' };
}
