/**
 * Makes text of sound that was saved instead: a dictation that never became text, the recording of a live capture, or what an entry of
 * the activity keeps. A try that fails leaves the sound where it was.
 */
import { ownerCheck } from '@/foundation/account/account-action';
import { currentApiTokenOwner } from '@/foundation/cloud/api/session-token';
import { PersonFacingError } from '@/foundation/failures/person-facing';
import type { TextKey } from '@/foundation/i18n/dictionary-parts';
import {
  type ActivityAudioSource,
  readRecoveryRecordingBlob,
  type RecoveryRecording,
} from '@/recordings/audio/backup/recovery-recordings';
import { resolveServerAudioUrl } from '@/recordings/playback/server-audio';
import type { TranscriptionCheckpoint } from '@/recordings/transcription/media/checkpoint';
import { transcribeFileJob } from '@/recordings/transcription/media/file-job';
import { refreshLocalTranscriptionStatus } from '@/recordings/transcription/media/local-stt';
import { translateNow } from '@/recordings/translate';
import { type DictationRequest, prepareDictationAudio, transcribeDictationTake } from './dictation-flow';

/**
 * Which options count depends on the sound. A live recording uses `signal`, `requestId` and the
 * two checkpoint fields; the prompt and destination fields have no effect there. Other sound uses
 * those instead and ignores the checkpoint fields.
 */
export interface RecordedTakeOptions extends Pick<
  DictationRequest,
  'signal' | 'prompt' | 'destination_class' | 'destination_app' | 'custom_prompt'
> {
  /** The server answers a known one with the text that it has already. */
  readonly requestId?: string;
  /** How far a live recording got. */
  readonly checkpoint?: TranscriptionCheckpoint;
  readonly onCheckpoint?: (checkpoint: TranscriptionCheckpoint) => Promise<void>;
}

export async function transcribeRecordedTake(
  recording: RecoveryRecording,
  options: RecordedTakeOptions = {},
): Promise<string> {
  if (currentApiTokenOwner() === null) throw say('transcriptionNotice.signInRecovery');
  // Made before the first await, so that it belongs to the account that began. It returns nothing
  // and can therefore stop the work only by throwing, which is why it is called again after the
  // waits that follow.
  const check = ownerCheck(options.signal);
  const sound = await readRecoveryRecordingBlob(recording);
  check();
  if (sound.size === 0) throw say('transcriptionNotice.recordingEmpty');
  // Built from the file name, so another try at the same recording gets the same session: "take
  // 1.webm" becomes "retry-take-1.webm". The limit of 160 characters includes the prefix. Live
  // recordings go without it and are told apart by their job key.
  const sessionId = `retry-${recording.name.replace(/[^\w.:-]/g, '-')}`.slice(0, 160);
  const text =
    recording.kind === 'live'
      ? await transcribeLiveRecording(recording, sound, check, options)
      : await transcribeSound(sound, sessionId, check, options);
  // Text of nothing but spaces counts as no text, and becomes a message instead of an empty
  // result.
  if (text.trim() === '') throw say('transcriptionNotice.savedAudioNoText');
  return text.trim();
}

export async function transcribeActivityAudio(
  source: ActivityAudioSource,
  options: RecordedTakeOptions = {},
): Promise<string> {
  // A recording on this computer goes before the server's copy, and brings its own checks for
  // sign-in and empty sound.
  if (source.recording) return transcribeRecordedTake(source.recording, options);
  const { audioUrl } = source;
  if (!audioUrl || currentApiTokenOwner() === null) throw say('transcriptionNotice.noAudioToTranscribe');
  const check = ownerCheck(options.signal);
  const address = await resolveServerAudioUrl(audioUrl);
  check();
  const response = await fetch(address, { signal: options.signal });
  check();
  if (!response.ok) throw say('transcriptionNotice.audioLoadFailed', { status: response.status });
  const sound = await response.blob();
  check();
  if (sound.size === 0) throw say('transcriptionNotice.emptyAudio');
  // Unlike a saved recording, each call here gets a new session; only a `requestId` from the
  // caller links one try to the next.
  const text = await transcribeSound(sound, `activity-${crypto.randomUUID()}`, check, options);
  if (text.trim() === '') throw say('transcriptionNotice.noTextAudioKept');
  return text;
}

async function transcribeSound(
  sound: Blob,
  session_id: string,
  check: () => void,
  { signal, requestId, prompt, destination_class, destination_app, custom_prompt }: RecordedTakeOptions,
): Promise<string> {
  // Asked once, and the same answer decides both how the sound is prepared and, further down,
  // where it is transcribed, so the two cannot disagree.
  const engine = await refreshLocalTranscriptionStatus();
  check();
  // Somebody wants the text of this recording, so the cloud gets all of it. An engine on this computer has less patience.
  const audio = engine?.enabled ? await prepareDictationAudio(sound) : sound;
  check();
  const fields = { signal, request_id: requestId, destination_class, destination_app, custom_prompt };
  // A prompt that is blank after trimming is sent as undefined, not as an empty string.
  const request = { ...fields, audio, session_id, prompt: prompt?.trim() || undefined };
  return (await transcribeDictationTake(request, engine)).text;
}

async function transcribeLiveRecording(
  { name }: RecoveryRecording,
  sound: Blob,
  checkOwner: () => void,
  { signal, requestId = crypto.randomUUID(), checkpoint, onCheckpoint }: RecordedTakeOptions,
): Promise<string> {
  // The job key comes from the request id, so a caller who wants to go on with an earlier job must
  // pass the same `requestId`; without one, each call gets a random key. A checkpoint also keeps
  // the time at which the work first began.
  const { text } = await transcribeFileJob(new File([sound], name, { type: sound.type }), {
    capture: { diarization: false },
    jobKey: `recording-${requestId}`,
    startedAt: checkpoint?.createdAt ?? Date.now(),
    signal,
    checkOwner,
    checkpoint,
    // The caller's promise is passed on, so the job can wait until the checkpoint is stored and
    // learns of it if storing fails.
    onCheckpoint: async (reached) => onCheckpoint?.(reached),
    onStage: () => undefined,
  });
  return text;
}

/**
 * Builds the error without throwing it. Callers write `throw say(...)`, which lets TypeScript see
 * that the code after it is not reached, so `audioUrl` counts as a string from there on.
 */
const say = (key: TextKey, fields?: Parameters<typeof translateNow>[1]) =>
  new PersonFacingError(translateNow(key, fields));
