/**
 * Has the speakers of a meeting told apart, after it ended. The server needs the meeting's sound for that, and keeps it: the section
 * remembers the server's job, so that no sound is sent twice. One job runs for a section at a time:
 *
 *     idle
 *      │ runSpeakerSeparation
 *      ▼
 *     preparing ──── the server has the sound ────┐
 *      │ the host has it                          │
 *      ▼                                          ▼
 *     uploading ── the server has it ──────▶ processing ── it has lost the sound, once ──▶ uploading
 *                                                 │ it knows who said what
 *                                                 ▼
 *                                              saving ── in the section, or waiting for it ──▶ idle
 *
 * Every failure leads back to idle, and leaves the section's text as it was.
 */
import { ApiError } from '@quenvarlis/api-client';
import { fieldsOf, listOf, numberFrom, textOrNull, type UnknownRecord } from '@/domain/unknown-value';
import { createAccountBoundCaptureApis } from '@/foundation/cloud/api/api';
import { currentApiTokenOwner } from '@/foundation/cloud/api/session-token';
import { abortableDelay } from '@/foundation/failures/abort';
import { PersonFacingError } from '@/foundation/failures/person-facing';
import { transientRetry } from '@/foundation/failures/transient-retry';
import { getDesktopBridge } from '@/foundation/host/desktop-bridge';
import type { TextKey } from '@/foundation/i18n/dictionary-parts';
import type { MeetingAudioMetadata } from '@/text/transcript/meeting-audio';
import type { SpeakerSegment } from '@/text/transcript/voices/speaker-words';
import { isTranscribeAudioNotFound, markServerAudioGone, resolveServerAudioUrl } from '../playback/server-audio';
import { translateNow } from '../translate';
import { transcriptionJobKey } from './jobs/job';
import { uploadJobAudio } from './media/cloud-upload';
import { guardedTranscribeClient } from './media/guarded-client';
import { completeLocalSourceJob, preparedMedia } from './media/local-media';
import { assertCloudFallbackAllowed } from './media/local-stt';
import { flushPendingSpeakerWrites, updateSpeakerJob, waitingAudio } from './speakers/section-writes';
import {
  failSpeakerSeparation,
  isKeyOfNow,
  setSpeakerStage,
  speakerSeparationState,
} from './speakers/separation-state';

export { speakerSeparationKey, speakerSeparationState } from './speakers/separation-state';

interface SeparationRequest {
  /** From `speakerSeparationKey`. */
  readonly key: string;
  /** Of the section. */
  readonly audio: MeetingAudioMetadata;
  /** Where the sound lies, when it doesn't lie with the host. */
  readonly remoteAudioUrl?: string;
}

/** Never rejects: what goes wrong stands in the state. */
export async function runSpeakerSeparation({ key, audio, remoteAudioUrl }: SeparationRequest): Promise<void> {
  if (speakerSeparationState(key).stage !== '') return;
  setSpeakerStage(key, 'editor.meeting.separatePreparing');
  try {
    const job = startJob(key, waitingAudio(key) ?? audio, remoteAudioUrl);
    const heard = await askForSpeakers(job).catch(async (failure: unknown) => {
      await forgetLostSound(job, failure);
      return askForSpeakers(job, { isLost: true });
    });
    setSpeakerStage(key, 'editor.meeting.separateSaving');
    await updateSpeakerJob(key, { kind: 'segments', ...heard });
    setSpeakerStage(key, '');
  } catch (failure) {
    if (isTranscribeAudioNotFound(failure) && isKeyOfNow(key)) {
      // The section's player says so.
      if (remoteAudioUrl) markServerAudioGone(remoteAudioUrl);
      setSpeakerStage(key, '');
    } else {
      failSpeakerSeparation(key, failure);
    }
  }
  await flushPendingSpeakerWrites(key);
}

type TranscribeApi = ReturnType<typeof createAccountBoundCaptureApis>['transcribe'];

interface Job {
  readonly key: string;
  readonly remoteAudioUrl: string | undefined;
  /** What is known of the sound by now. */
  readonly audio: () => MeetingAudioMetadata;
  /** Keeps it with the section, too. */
  readonly remember: (audio: MeetingAudioMetadata) => Promise<void>;
  /** Throws once somebody else has signed in. */
  readonly checkOwner: () => void;
  /** What fails for a reason that passes is sent again. */
  readonly call: (request: (api: TranscribeApi) => Promise<unknown>) => Promise<UnknownRecord>;
}

function startJob(key: string, audio: MeetingAudioMetadata, remoteAudioUrl: string | undefined): Job {
  const checkOwner = () => {
    if (!isKeyOfNow(key)) throw failureOf('editor.meeting.separateInterrupted');
  };
  checkOwner();
  const owner = currentApiTokenOwner();
  if (!owner) throw failureOf('editor.meeting.separateInterrupted');
  const { transcribe } = createAccountBoundCaptureApis(owner);
  let known = audio;
  return {
    key,
    remoteAudioUrl,
    audio: () => known,
    async remember(next) {
      known = next;
      await updateSpeakerJob(key, { kind: 'audio', audio: next });
      checkOwner();
    },
    checkOwner,
    async call(request) {
      const answer = await transientRetry(async () => {
        checkOwner();
        return request(transcribe);
      });
      checkOwner();
      return fieldsOf(answer);
    },
  };
}

const WORK_MS = 900_000;

async function askForSpeakers(job: Job, { isLost = false } = {}) {
  const jobId = await bringSound(job, isLost);
  setSpeakerStage(job.key, 'editor.meeting.separateProcessing');
  for (;;) {
    const { status, segments } = await job.call((api) => api.separateSpeakers(jobId, { timeoutMs: WORK_MS }));
    if (status !== 'processing') return { jobId, segments: listOf(segments).map(speakerSegment) };
    await abortableDelay();
  }
}

/** Reads a speaker's segment. One that lacks something is refused later, and with it the whole result. */
function speakerSegment(value: unknown): SpeakerSegment {
  const { speaker, words } = fieldsOf(value);
  return { ...timedText(value), speaker: textOrNull(speaker) ?? '', words: listOf(words).map(timedText) };
}

function timedText(value: unknown) {
  const { text, start, end } = fieldsOf(value);
  return { text: textOrNull(text) ?? '', start: numberFrom(start) ?? Number.NaN, end: numberFrom(end) ?? Number.NaN };
}

// The sound

/** Gives the server's job that has it. */
async function bringSound(job: Job, isLost: boolean): Promise<string> {
  const { jobId, sessions, audioUrl } = job.audio();
  if (jobId && (audioUrl || sessions.length === 0)) return jobId;
  if (sessions.length > 0) return sendSessions(job, isLost);
  // The server can't reach what lies on this device.
  if (/^https?:/i.test(job.remoteAudioUrl ?? '')) return sendLink(job, job.remoteAudioUrl ?? '');
  throw failureOf('editor.transcript.noAudio');
}

/** The host puts the recorded sessions together. An upload that was broken off goes on, unless the server has lost it. */
async function sendSessions(job: Job, isLost: boolean): Promise<string> {
  const audio = job.audio();
  const prepare = getDesktopBridge()?.media?.prepareMeeting;
  if (!prepare) throw failureOf('editor.transcript.noAudio');
  const beforeCloud = () => assertCloudFallbackAllowed({ reason: 'speakers.needCloud' });
  await beforeCloud();
  const media = preparedMedia(await prepare([...audio.sessions]));
  try {
    job.checkOwner();
    const client = guardedTranscribeClient({ ...job, beforeCloud });
    const jobId = audio.jobId ?? (await client.createJob(newJob())).id;
    if (!audio.jobId) await job.remember({ ...audio, jobId });
    await media.bindJob(jobId);
    job.checkOwner();

    setSpeakerStage(job.key, 'editor.meeting.separateUploading');
    const { audioUrl } = await uploadJobAudio(
      media,
      { jobId, execution: 'cloud', totalChunks: PIECES },
      {
        client,
        isResumed: audio.jobId !== undefined && !isLost,
        keep: async () => undefined,
        onUpload: () => undefined,
      },
    );
    await job.remember({ ...audio, jobId, audioUrl: audioUrl ?? undefined });
    await completeLocalSourceJob(media.sourceId, jobId);
    return jobId;
  } finally {
    await media.release();
  }
}

/** Speakers are told apart in the whole recording at once. */
const PIECES = 1;

const newJob = () => ({
  client_job_key: transcriptionJobKey(`speakers-${crypto.randomUUID()}`),
  enable_diarization: true,
  total_chunks: PIECES,
});

async function sendLink(job: Job, audioUrl: string): Promise<string> {
  // The server fetches what it keeps itself by a signed address only, and gives none for what was deleted.
  const url = await resolveServerAudioUrl(audioUrl, { renew: true });
  const options = { timeoutMs: WORK_MS, idempotencyKey: crypto.randomUUID() };
  const { id: jobId } = await job.call((api) => api.fromUrlAsJob({ url, enable_diarization: true }, options));
  if (typeof jobId !== 'string') throw new Error('The server named no job.');
  await job.remember({ ...job.audio(), jobId, audioUrl });
  return jobId;
}

/** Lets the sound be brought once more, where the server no longer has it. Any other failure is thrown again. */
async function forgetLostSound({ audio, remember }: Job, failure: unknown): Promise<void> {
  const { jobId, audioUrl, ...rest } = audio();
  if (jobId && isJobForgotten(failure)) return remember(rest);
  if (!audioUrl || !isSpeakersAudioNotReady(failure)) throw failure;
  if (rest.sessions.length > 0) return remember({ ...rest, jobId });
  // Fails when the recording was deleted, which is the better answer.
  await resolveServerAudioUrl(audioUrl, { renew: true });
  throw failure;
}

/** Servers keep jobs for some weeks only. */
function isJobForgotten(failure: unknown): boolean {
  return failure instanceof ApiError && failure.status === 404 && !isTranscribeAudioNotFound(failure);
}

const NOT_READY = 'SPEAKERS_AUDIO_NOT_READY';

function isSpeakersAudioNotReady(failure: unknown): boolean {
  if (!(failure instanceof ApiError) || failure.status !== 409) return false;
  // Some answers name it in another field.
  return failure.code === NOT_READY || (JSON.stringify(failure.body) ?? '').includes(NOT_READY);
}

function failureOf(text: TextKey): PersonFacingError {
  return new PersonFacingError(translateNow(text));
}
