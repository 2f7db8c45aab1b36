/**
 * Makes the text of a take that was stopped. It goes to whoever began the take, though another one may have begun since:
 *
 *   recorded ── the words were written while they were spoken ──> done
 *     │
 *   each part: looked through for speech, sent ──> done
 *     │ nobody spoke, or no text came
 *   kept ── "Transcribe anyway", "Retry" ──> done
 */
import { fieldsOf, textOrNull } from '@/domain/unknown-value';
import { api } from '@/foundation/cloud/api/api';
import { renewSessionBeforeCapture, waitForSessionRenewal } from '@/foundation/cloud/api/session-renewal';
import { throwIfAborted } from '@/foundation/failures/abort';
import { reportError } from '@/foundation/failures/report-error';
import { needsTranslation } from '@/foundation/i18n/guess';
import { combineOutputText, translateSettingsOf } from '@/foundation/i18n/output-modes';
import { useSettingsStore } from '@/foundation/settings/settings-store';
import { EmptyTranscriptionError, NoSpeechDetectedError } from '../dictation-errors';
import { prepareDictationAudio, type VoiceCheck } from '../dictation-flow';
import { createDictationLatency, type DictationLatency } from '../dictation-latency';
import { keepFailedTake } from './kept-take';
import { countVoiceCheck } from './outcome';
import { deliverText, sendPiece } from './text-of-take';
import { type DictationTake, partAtWork, spokenPieces, type TakePorts } from './take';

export async function finishTake(ports: TakePorts, take: DictationTake): Promise<void> {
  const latency = createDictationLatency();
  const { signal } = take.end;
  try {
    const text = (await liveText(take, latency)) ?? (await recordedText(take, latency));
    throwIfAborted(signal);
    deliverText(ports, take, text);
    latency.mark('delivered');
  } catch (failure) {
    // Whoever gave it up has said what became of it.
    if (!signal.aborted) await keepFailedTake(ports, take, failure);
  } finally {
    latency.report();
    take.capture?.finish();
  }
}

/** Null where the recording has to be written down. */
async function liveText(take: DictationTake, latency: DictationLatency): Promise<string | null> {
  // It goes on for a moment, because people stop while they still speak.
  await partAtWork(take)?.end();
  latency.mark('recorderStopped');
  const text = await take.live?.finish();
  if (take.live) latency.mark('liveResult');
  return text?.trim() ? text : null;
}

async function recordedText(take: DictationTake, latency: DictationLatency): Promise<string> {
  const renewal = take.engine?.enabled ? undefined : renewSessionBeforeCapture();
  take.pieces = await spokenPieces(take);
  if (take.pieces.length === 0) throw new Error('No audio captured (0 bytes).');

  const capture_lease_id = take.capture?.lease.id;
  const texts: string[] = [];
  let silence: NoSpeechDetectedError | undefined;
  for (const piece of take.pieces) {
    const isLast = piece === take.pieces.at(-1);
    let check: VoiceCheck | undefined;
    let text: string | undefined;
    try {
      const audio = await prepareDictationAudio(piece.audio, { onCheck: (found) => void (check = found) });
      latency.mark('trimReady');
      if (renewal && (await waitForSessionRenewal(renewal)) === 'timeout') latency.tokenWaitTimedOut();
      throwIfAborted(take.end.signal);
      latency.mark('uploadStart');
      const [request_id] = piece.requestIds;
      const { onResponseHeaders } = latency;
      text = await sendPiece(take, audio, { request_id, capture_lease_id, onResponseHeaders });
      latency.mark('response');
      texts.push(text);
    } catch (failure) {
      if (!(failure instanceof NoSpeechDetectedError)) throw failure;
      silence = failure;
    } finally {
      if (isLast) countVoiceCheck(check, text === '');
    }
  }
  const spoken = texts.filter(Boolean).join(' ');
  if (!spoken) throw silence ?? new EmptyTranscriptionError();
  return translated(spoken, take);
}

/** Translates dictated text if the person wants that. If it fails, the text stays as it was said. */
async function translated(text: string, { end, engine }: DictationTake): Promise<string> {
  // What is said is for this computer alone.
  if (engine?.enabled && !engine.cloudFallback) return text;
  const { liveOutputMode, translateTo } = translateSettingsOf(useSettingsStore.getState());
  if (liveOutputMode === 'original' || !translateTo || !needsTranslation(text, translateTo)) return text;
  try {
    const body = { text, target_language: translateTo };
    const answer = fieldsOf(await api.translate.translate(body, { signal: end.signal }));
    return combineOutputText(text, textOrNull(answer['text']) ?? '', liveOutputMode);
  } catch (failure) {
    throwIfAborted(end.signal);
    reportError('dictation.translate', failure);
    return text;
  }
}
