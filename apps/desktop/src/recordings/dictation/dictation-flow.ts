/**
 * Makes text of a dictation's sound. It is first looked through for speech; then this computer writes it down, or the cloud:
 *
 *   the engine of this computer is on ── it can't, and the cloud may ──┐
 *     │ text                                                           │
 *   tidied up by the cloud, where that may help                        ▼
 *     │                                         sent ── a reason that passes ──> sent again, with the same id
 *     ▼                                           │  └─ too long ──> transcribed as a file
 *   done <────────────────────────────────────────┘
 *
 * The server answers a known id with the text that it has already, so an answer that got lost costs nobody a second dictation.
 */
import type { DictateRequest } from '@quenvarlis/api-client';
import type { ProcessEvent } from '@/domain/processes/process-record';
import { fieldsOf, textOrNull } from '@/domain/unknown-value';
import { ownerCheck } from '@/foundation/account/account-action';
import { api } from '@/foundation/cloud/api/api';
import { abortableDelay, isCancellation } from '@/foundation/failures/abort';
import { isNetworkFailure, isTransientFailure, PersonFacingError } from '@/foundation/failures/person-facing';
import { reportError } from '@/foundation/failures/report-error';
import { apiErrorOf, describeError, plainText } from '@/foundation/failures/technical-text';
import { normalizeDictationVocabulary } from '@/foundation/settings/values/speech';
import { useSettingsStore } from '@/foundation/settings/settings-store';
import { startCaptureTextBackup } from '@/recordings/audio/backup/text-backup';
import { type SilenceTrimOptions, type SilenceTrimResult, trimSilence } from '@/recordings/audio/speech/trim-silence';
import { countCaptureRejection, countDictationCapture } from '@/recordings/capture/dictation-start-diagnostics';
import { prepareLocalMediaSource } from '@/recordings/transcription/media/local-media';
import {
  assertCloudFallbackAllowed,
  type LocalTranscriptionStatus,
  localSttUnavailable,
  refreshLocalTranscriptionStatus,
  runLocalTranscription,
  sttExecutionEvent,
  withLocalSttTimeout,
} from '@/recordings/transcription/media/local-stt';
import { translateNow } from '@/recordings/translate';
import { NoSpeechDetectedError } from './dictation-errors';
import { logDictationEvent } from './dictation-log';
import { ensureBackendReady } from './dictation-warmup';
import { isTooLongForDictation, transcribeLongDictation } from './long-dictation';

// Looking for speech

export interface VoiceCheck {
  readonly outcome: SilenceTrimResult['verdict'];
  readonly levelDbfs: number | null;
}

interface PrepareOptions extends SilenceTrimOptions {
  /**
   * May throw: that is logged, and the take goes on.
   */
  readonly onCheck?: (check: VoiceCheck) => void;
}

/** How much of each prepared sound is spoken, in seconds. */
const keptSeconds = new WeakMap<Blob, number>();

/** Gives the sound to send. Fails with `NoSpeechDetectedError` where nobody speaks. */
export async function prepareDictationAudio(
  recording: Blob,
  { onCheck, ...options }: PrepareOptions = {},
): Promise<Blob> {
  const result = await trimSilence(recording, options);
  // Before the throw below, so that takes without speech are logged too.
  logTrim(result, options.checkOnly === true);
  const { verdict, levelDbfs, hadSpeech, blob } = result;
  try {
    onCheck?.({ outcome: verdict, levelDbfs });
  } catch (failure) {
    logDictationEvent('Dictation voice check could not be counted', plainText(failure), 'warning');
  }
  if (!hadSpeech) throw new NoSpeechDetectedError(verdict === 'sound', levelDbfs);
  // The caller has to send this very object. `keptSeconds` finds it by identity, so a copy of the
  // blob would have no length to tell.
  const prepared = blob ?? recording;
  if (result.keptSeconds > 0) keptSeconds.set(prepared, result.keptSeconds);
  return prepared;
}

function logTrim(result: SilenceTrimResult, checkOnly: boolean): void {
  const { blob, hadSpeech, applied, verdict, levelDbfs, originalSeconds, reason } = result;
  // Where only a check was asked for, untrimmed sound with speech in it is the expected outcome
  // and is logged as info. Without this it would look like a trim that failed.
  const isChecked = checkOnly && hadSpeech;
  const skipped = isChecked ? 'Dictation voice checked' : 'Dictation silence trim skipped';
  const detail = [
    `speech=${hadSpeech}`,
    `verdict=${verdict}`,
    `level=${levelDbfs?.toFixed(1) ?? 'n/a'}dBFS`,
    `original=${originalSeconds.toFixed(1)}s`,
    `kept=${result.keptSeconds.toFixed(1)}s`,
    ...(blob ? [`type=${blob.type}`, `bytes=${blob.size}`] : []),
    ...(reason ? [`reason=${reason}`] : []),
  ];
  const message = applied ? 'Dictation silence trimmed before upload' : skipped;
  logDictationEvent(message, detail.join(' '), applied || isChecked ? 'info' : 'error');
}

// Writing it down

/** `clean: false` leaves the words of this computer's engine as they are. */
export type DictationRequest = Omit<DictateRequest, 'beforeSend'>;

export interface DictationResult {
  readonly text: string;
  /**
   * Who wrote the words down. It stays `local` when the cloud has tidied them up afterwards.
   */
  readonly execution: 'local' | 'cloud';
  /** Why the text wasn't tidied up. */
  readonly polish_skipped?: string;
}

type TellStage = (event: ProcessEvent) => void;

interface Run {
  readonly request: DictationRequest & { readonly request_id: string };
  /** Throws once the take was given up, or somebody else has signed in. */
  readonly check: () => void;
  readonly tellStage: (step: NonNullable<ProcessEvent['transcription']>) => void;
}

const logStage: TellStage = ({ message, transcription }) => logDictationEvent(message, JSON.stringify(transcription));

/** `localStatus` is that of this computer's engine, for who knows it already. */
export async function transcribeDictationTake(
  given: DictationRequest,
  localStatus?: LocalTranscriptionStatus,
  onStage: TellStage = logStage,
): Promise<DictationResult> {
  // Settled once for the whole take: each retry sends this id again, and the cleanup derives its
  // own from it.
  const request = { ...given, request_id: given.request_id ?? crypto.randomUUID() };
  // Called again after nearly every wait below, because the person may have given up or another
  // account signed in meanwhile.
  const check = ownerCheck(given.signal);
  const run: Run = { request, check, tellStage: (step) => onStage(sttExecutionEvent(step)) };
  check();
  const status = localStatus ?? (await refreshLocalTranscriptionStatus());
  check();
  if (!status?.enabled) return transcribeInCloud(run, false);

  let heard: string;
  try {
    heard = await transcribeHere(run, status.dictationLanguage);
  } catch (failure) {
    // Comes first, so that a take that was given up is neither reported as a failure of the engine
    // nor sent to the cloud.
    check();
    // Throws where the person keeps recordings off the cloud, with the engine's failure as the
    // cause.
    await assertCloudFallbackAllowed({ cause: failure });
    check();
    reportError('dictation.local.stt', failure, { message: translateNow('localSttFlow.unavailable') });
    return transcribeInCloud(run, true);
  }
  // Not waited for, and its failure is swallowed: a backup that can't be written must not hold up
  // the text.
  startCaptureTextBackup(request.session_id ?? request.request_id, heard).catch(() => undefined);
  // Leaving `clean` out means yes. Without `cloudFallback` not even the text may go to the cloud.
  const isWanted = request.clean !== false && status.cloudFallback;
  return isWanted ? tidyUp(heard, run) : { text: heard, execution: 'local' };
}

const LANGUAGES: readonly unknown[] = ['es', 'en'];

async function transcribeHere({ request, check, tellStage }: Run, language: string | null): Promise<string> {
  const { audio, request_id: requestId, session_id: sessionId } = request;
  // Asked anew, because the status the caller handed in may be older. Admission and time budget
  // come from this answer, the language from the earlier one.
  const now = await refreshLocalTranscriptionStatus();
  check();
  // Each of these ends in the same error, which `transcribeDictationTake` takes as a reason to try
  // the cloud, if that is allowed.
  if (!now?.admitted.dictation || !language || !LANGUAGES.includes(language) || !sessionId) throw localSttUnavailable();
  // The inner `signal` hides the one of the request. Preparing and running must both use it, or
  // they would go on after the time budget has ended.
  return withLocalSttTimeout(now.dictationBudgetMs, request.signal, async (signal) => {
    const media = await prepareLocalMediaSource(new File([audio], 'dictation.webm', { type: audio.type }), { signal });
    try {
      check();
      const { sourceId, leaseId, pieces } = media;
      // Thrown inside the `try`, so that the prepared sound is released all the same.
      if (leaseId === undefined) throw localSttUnavailable();
      const heard = { requestId, flow: 'dictation', sessionId, language, source: { sourceId, leaseId } };
      const { text } = await runLocalTranscription(heard, signal);
      check();
      // Lengths of the prepared pieces in seconds: pieces of 30 and 12.5 give 42.5.
      const audioSeconds = pieces.reduce((sum, seconds) => sum + seconds, 0);
      tellStage({ stage: 'stt', execution: 'local', audioSeconds });
      return text;
    } finally {
      await media.release();
    }
  });
}

/** Has the cloud clean up the heard words. If that fails, they stay as they are. */
async function tidyUp(heard: string, { request, check, tellStage }: Run): Promise<DictationResult> {
  const { request_id, destination_class, destination_app, custom_prompt, signal } = request;
  const message = translateNow('localSttFlow.cleanupFailed');
  try {
    // An id of its own, such as `one-clean` for `one`: the server answers a known id with the text
    // it already has, so the dictation's id can't serve for the cleanup too.
    const body = { request_id: `${request_id}-clean`, text: heard, destination_class, destination_app, custom_prompt };
    const answer = fieldsOf(await api.dictate.cleanText(body, { signal, beforeSend: async () => check() }));
    check();
    const text = textOrNull(answer['text']) ?? '';
    // Caught below, which brings back the heard words. Where nothing was heard, a blank answer is
    // fine.
    if (text.trim() === '' && heard.trim() !== '') throw new Error(message);
    tellStage({ stage: 'cleanup', execution: 'cloud' });
    // `error` is reported as well as passed on; other reasons only go into the result. Without a
    // reason, the field is left out.
    const skipped = textOrNull(answer['polish_skipped']);
    if (skipped === 'error') reportError('dictation.local.cleanup', new Error(message), { message });
    return { text, execution: 'local', ...(skipped && { polish_skipped: skipped }) };
  } catch (failure) {
    // Without this, a take that was given up would come back as a result with untidied words.
    check();
    reportError('dictation.local.cleanup', failure, { message });
    return { text: heard, execution: 'local', polish_skipped: 'error' };
  }
}

// The cloud

/** One wait after each try. */
const DICTATION_RETRY_DELAYS_MS = [1_000, 3_000, 9_000, 27_000, 60_000];

async function transcribeInCloud({ request, check, tellStage }: Run, fallback: boolean): Promise<DictationResult> {
  const { audio, signal } = request;
  // Leave to use the cloud may be withdrawn at any time, so it is asked for before each send and
  // not once per take. The second `check` covers the time that the question takes.
  const beforeSend = async () => {
    check();
    await assertCloudFallbackAllowed();
    check();
  };
  // Getting the backend ready can take a while, so owner and leave are looked at on both sides of
  // it.
  const getReady = async () => {
    await beforeSend();
    await ensureBackendReady();
    await beforeSend();
  };
  // Shared by the short and the long way, so that both check the owner before the text is handed
  // out. `audioSeconds` is undefined for sound that didn't come from `prepareDictationAudio`.
  const finish = (text: string): DictationResult => {
    check();
    tellStage({ stage: 'stt', execution: 'cloud', audioSeconds: keptSeconds.get(audio), fallback });
    return { text, execution: 'cloud' };
  };

  // What goes out next. `request` itself stays unchanged, and the second admission below is built
  // from it.
  let sent: DictationRequest = request;
  let isReadmitted = false;
  const countReadmission = (outcome: string) => {
    if (isReadmitted) countDictationCapture(`readmit_${outcome}`);
  };
  await getReady();
  // `attempt` counts only the waits. Sending again without the lease doesn't raise it, so the full
  // schedule is still there afterwards.
  for (let attempt = 0; ;) {
    try {
      const { text } = fieldsOf(await api.dictate.send({ ...sent, beforeSend }));
      const result = finish(textOrNull(text) ?? '');
      countReadmission('ok');
      return result;
    } catch (failure) {
      check();
      countCaptureRejection(failure);
      const refusal = refusedCapture(failure);
      // Happens once per take. A second "revoked" falls through to the next branch and is told as
      // a device that records elsewhere, which keeps this from going round forever.
      if (!isReadmitted && refusal === 'revoked') {
        isReadmitted = true;
        const message = 'Dictation capture lease was revoked; sending the recorded take without it';
        logDictationEvent(message, describeError(failure), 'warning');
        // The lease is dropped and the session gets a new name, but `request_id` stays the same,
        // so this is still the same dictation to the server.
        sent = { ...request, capture_lease_id: undefined, session_id: `readmit-${crypto.randomUUID()}` };
        continue;
      }
      if (refusal) {
        countReadmission('busy');
        const message = translateNow('captureNotice.heldElsewhereSaved');
        throw new PersonFacingError(message, 'GENERIC', { cause: failure });
      }
      // Asked before the schedule, because sending the same sound again wouldn't make it shorter.
      if (isTooLongForDictation(failure)) {
        return finish(
          await transcribeLongDictation(audio, request.request_id, { signal, checkOwner: check, beforeSend }),
        );
      }
      // The first failure waits 1 second, the fifth 60. At the sixth, `attempt` is 5 and there is
      // no entry left, so that failure is thrown.
      const delay = DICTATION_RETRY_DELAYS_MS[attempt];
      if (delay === undefined || !isRetryableDictationFailure(failure)) {
        countReadmission('failed');
        throw failure;
      }
      attempt += 1;
      const detail = `attempt=${attempt} wait=${delay}ms\n${describeError(failure)}`;
      logDictationEvent('Dictation upload failed; retrying with the same request id', detail, 'warning');
      await abortableDelay(signal, delay);
      // Up to a minute has passed, so leave, owner and backend are all looked at again.
      await getReady();
    }
  }
}

/** "revoked" when this device has lost its right to record, "conflict" when another one has it. */
function refusedCapture(failure: unknown): 'revoked' | 'conflict' | undefined {
  const refused = apiErrorOf(failure);
  if (refused?.status !== 423) return undefined;
  if (refused.code === 'CAPTURE_CONFLICT') return 'conflict';
  // A 423 without any code counts as a lost lease. One with an unknown code gives undefined and is
  // judged like any other failure.
  return refused.code === '' || refused.code === 'CAPTURE_REVOKED' ? 'revoked' : undefined;
}

/** Here a busy server is worth another try whatever it says, because nobody wants to speak twice. */
function isRetryableDictationFailure(failure: unknown): boolean {
  // First, so that giving up never counts as a failure worth another try.
  if (isCancellation(failure)) return false;
  // 0 stands for a failure that isn't an answer of the API; the checks below decide on it.
  const isBusy = [502, 503, 504].includes(apiErrorOf(failure)?.status ?? 0);
  return isBusy || isNetworkFailure(failure) || isTransientFailure(failure);
}

/** Undefined when there is nothing to say. */
export function withPersonalVocabulary(
  prompt: string | null | undefined,
  vocabulary: unknown = useSettingsStore.getState().dictationVocabulary,
): string | undefined {
  const words = normalizeDictationVocabulary(vocabulary);
  // An empty prompt or an empty vocabulary drops out together with its heading. If both are empty,
  // the joined text is empty too and becomes undefined.
  const parts = [prompt?.trim(), words && `Personal vocabulary:\n${words}`];
  return parts.filter(Boolean).join('\n\n') || undefined;
}
