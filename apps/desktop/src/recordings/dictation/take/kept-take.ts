/** Keeps what was said where no text came of it, so that another try needs nobody to speak again. */
import { fieldsOf, textOrNull } from '@/domain/unknown-value';
import { api } from '@/foundation/cloud/api/api';
import { throwIfAborted } from '@/foundation/failures/abort';
import { useNotificationsStore } from '@/foundation/failures/notifications';
import { PersonFacingError, personFacingMessage } from '@/foundation/failures/person-facing';
import { reportError } from '@/foundation/failures/report-error';
import { apiErrorOf } from '@/foundation/failures/technical-text';
import { hasDesktopBridge } from '@/foundation/host/desktop-bridge';
import { translateNow } from '@/recordings/translate';
import { EmptyTranscriptionError, NoSpeechDetectedError } from '../dictation-errors';
import { prepareDictationAudio } from '../dictation-flow';
import { logDictationEvent } from '../dictation-log';
import type { DictationVoiceIssue } from './dictation-state';
import { countTakeOutcome } from './outcome';
import {
  closeTake,
  type DictationTake,
  partAtWork,
  show,
  type SpokenPiece,
  spokenPieces,
  type TakePorts,
} from './take';
import { deliverText, sendPiece } from './text-of-take';

/**
 * These three name where a failure was reported. A try that succeeds marks the notifications of
 * all three read, but only once no other take on the shelf has pieces to send.
 */
const FAILED = 'dictation.finalize';
const FAILED_AGAIN = 'dictation.retryFailed';
const FAILED_ANYWAY = 'dictation.transcribeSaved';

/**
 * Called by finishTake unless the take was given up. It first waits until the part has ended and
 * its recording is saved, then goes one of two ways: where no voice or no text was found, a
 * warning is logged and the take counts as empty; anything else is reported and counts as failed
 * on the server's side.
 */
export async function keepFailedTake(ports: TakePorts, take: DictationTake, failure: unknown): Promise<void> {
  const { documentId, recoveryId: takeId, process, pieces } = take;
  const recorded = await partAtWork(take)?.end();
  // No part, no recording and zero bytes all count as not saved.
  const saved = ((await recorded?.saved)?.bytes ?? 0) > 0;
  const kind = voiceIssueOf(failure);
  const dismiss = () => closeTake(ports, take, null);
  if (kind) {
    const message = voiceIssueText(kind);
    logDictationEvent('Dictation take without voice', `issue=${kind} saved=${saved}`, 'warning');
    countTakeOutcome(take, { kind: 'empty' });
    show(ports, take, { status: 'error', error: message, voiceIssue: { kind, documentId, takeId, saved } });
    // This retry sends the audio as it was recorded. Looking through it for speech again could end
    // in the same finding.
    process.setActions({ retry: () => transcribeAnyway(ports, take), dismiss });
    return process.fail(message);
  }
  const message = failureMessage(take, failure);
  reportError(FAILED, failure, { message });
  countTakeOutcome(take, { kind: 'failed', step: 'server', failure });
  // recordedText fills the pieces before it sends anything. They are empty if the failure came
  // earlier, for instance when no audio was captured, and then another try would have nothing to
  // send.
  const isKept = pieces.length > 0;
  show(ports, take, { status: 'error', error: message, failedTake: isKept ? { documentId, takeId, saved } : null });
  process.setActions(isKept ? { retry: () => retryTake(ports, take), dismiss } : {});
  process.fail(message);
  // A take without pieces is closed at once, after its failure has been shown, so it doesn't wait
  // on the shelf for a retry that isn't offered.
  if (!isKept) dismiss();
}

/**
 * The server's empty answer and a recording without speech are told apart here. In a take of two
 * pieces, one without speech and one with an empty answer, recordedText throws the
 * NoSpeechDetectedError, so the kind is "sound" or "silent" and not "empty".
 */
function voiceIssueOf(failure: unknown): DictationVoiceIssue['kind'] | undefined {
  if (failure instanceof EmptyTranscriptionError) return 'empty';
  if (failure instanceof NoSpeechDetectedError) return failure.heardSound ? 'sound' : 'silent';
  return undefined;
}

function voiceIssueText(kind: DictationVoiceIssue['kind']): string {
  if (kind === 'empty') return translateNow('dictation.voice.emptyTitle');
  // The kind is part of the translation key, so a new kind needs a text of its own under
  // dictation.voice.
  return `${translateNow('dictation.voice.noVoiceTitle')}. ${translateNow(`dictation.voice.${kind}`)}`;
}

function failureMessage({ pieces }: DictationTake, failure: unknown): string {
  if (failure instanceof EmptyTranscriptionError) return voiceIssueText('empty');
  const message = personFacingMessage(failure);
  // Where the recording is kept is added only if there are pieces and the error doesn't already
  // speak to the person. A lost connection with one piece in a browser gives the general message
  // followed by the onlyInMemory text.
  const isWhole = pieces.length === 0 || failure instanceof PersonFacingError;
  const kept = hasDesktopBridge() ? 'dictation.recordingKept' : 'captureNotice.onlyInMemory';
  return isWhole ? message : `${message} ${translateNow(kept)}`;
}

/** Sends the whole recording, though nobody seems to speak in it. */
export function transcribeAnyway(ports: TakePorts, take: DictationTake): Promise<void> {
  // Neither prepareDictationAudio nor earlierText is used here: the audio goes out whole, under a
  // new id at each try.
  const send = ({ audio, requestIds }: SpokenPiece) =>
    sendPiece(take, audio, { request_id: nextRequestId(requestIds) });
  return tryAgain(ports, take, FAILED_ANYWAY, send, () => translateNow('dictation.voice.retryFailed'));
}

/**
 * Unlike transcribeAnyway, this one asks for answers to earlier requests first, and prepares the
 * audio before it sends it again.
 */
export function retryTake(ports: TakePorts, take: DictationTake): Promise<void> {
  const retry = (piece: SpokenPiece) => retryTakePiece(take, piece);
  return tryAgain(ports, take, FAILED_AGAIN, retry, (failure) => failureMessage(take, failure));
}

/** For a take that ended because the app was about to quit, and then stayed: its text comes after all. */
export async function writeDownAfterAll(ports: TakePorts, ended: DictationTake): Promise<void> {
  const { shelf } = ports;
  // The take may have been closed between the end of its recording and this call.
  if (!shelf.open.has(ended)) return;
  const pieces = await spokenPieces(ended);
  if (pieces.length === 0) return closeTake(ports, ended, null);
  // Reading the pieces takes time, and the take may be closed meanwhile. Only the caller that
  // removes it from the shelf goes on.
  if (!shelf.open.delete(ended)) return;
  // An aborted signal can't be used again, and tryAgain gives up on one. So a copy with a new
  // controller takes the place of the ended take, while both share the same process.
  const take: DictationTake = { ...ended, pieces, end: new AbortController() };
  shelf.open.add(take);
  // A newer take may be the current one by now, and it stays so.
  if (shelf.current === ended) shelf.current = take;
  const { documentId, recoveryId: takeId } = take;
  // The store's retryFailed does nothing unless failedTake is set, so this comes before the try,
  // in case that fails too.
  show(ports, take, { failedTake: { documentId, takeId, saved: true } });
  const dismiss = () => closeTake(ports, take, null);
  take.process.setActions({ retry: () => retryTake(ports, take), dismiss });
  await retryTake(ports, take);
}

/**
 * Takes with a try under way. Being weak, the set keeps no closed take and its audio in memory.
 */
const atWork = new WeakSet<DictationTake>();

/**
 * Shared by both kinds of retry: textOf makes the text of one piece, messageOf words the failure.
 * The pieces go one after another and their texts are joined in that order.
 */
async function tryAgain(
  ports: TakePorts,
  take: DictationTake,
  context: string,
  textOf: (piece: SpokenPiece) => Promise<string>,
  messageOf: (failure: unknown) => string,
): Promise<void> {
  const { process, pieces, end } = take;
  // Nothing is awaited between this check and the entry in atWork, so a second press of the button
  // can't start a second try.
  if (atWork.has(take) || !ports.shelf.open.has(take)) return;
  atWork.add(take);
  show(ports, take, { status: 'processing', error: null });
  process.stage('processes.stageDictationTranscribing');
  try {
    const texts: string[] = [];
    // One failing piece ends the try and drops the texts before it. If the second of three fails,
    // retryTake can still get the first one's text back from the server by its request id.
    for (const piece of pieces) texts.push(await textOf(piece));
    throwIfAborted(end.signal);
    const text = texts.filter(Boolean).join(' ');
    // Single pieces may be empty, but not all of them.
    if (!text) throw new EmptyTranscriptionError();
    deliverText(ports, take, text);
    const isLast = ![...ports.shelf.open].some((other) => other.pieces.length > 0);
    if (isLast) [FAILED, FAILED_AGAIN, FAILED_ANYWAY].forEach(useNotificationsStore.getState().markContextRead);
  } catch (failure) {
    // The take was given up during the try, so its state and process are left alone. The finally
    // block still frees it.
    if (end.signal.aborted) return;
    const message = messageOf(failure);
    reportError(context, failure, { message });
    show(ports, take, { status: 'error', error: message });
    process.fail(message);
  } finally {
    atWork.delete(take);
  }
}

async function retryTakePiece(take: DictationTake, { audio, requestIds }: SpokenPiece): Promise<string> {
  // What this computer heard by itself, no server knows.
  const asked = take.engine?.enabled ? [] : requestIds;
  // The oldest request is asked first. An empty text is an answer too and ends the search; only
  // undefined leads on to the next id.
  for (const id of asked) {
    const known = await earlierText(id);
    if (known !== undefined) return known;
  }
  // Asking may have taken a while, and nothing should be uploaded for a take that was given up
  // meanwhile.
  throwIfAborted(take.end.signal);
  try {
    const prepared = await prepareDictationAudio(audio);
    return await sendPiece(take, prepared, { request_id: nextRequestId(requestIds) });
  } catch (failure) {
    // A piece without speech counts as empty, so the text of the other pieces isn't lost. If all
    // are empty, tryAgain fails with EmptyTranscriptionError.
    if (failure instanceof NoSpeechDetectedError) return '';
    throw failure;
  }
}

/**
 * Needs at least one id in the list. From ["a"] it makes "a:retry-1", and the next time
 * "a:retry-2". The id is noted before the request is sent, so a later try can ask about it even if
 * its answer never came.
 */
function nextRequestId(requestIds: string[]): string {
  const id = `${requestIds[0]}:retry-${requestIds.length}`;
  requestIds.push(id);
  return id;
}

/** The answer may have been lost, and not the request. Undefined where the server has no text for it. */
async function earlierText(requestId: string): Promise<string | undefined> {
  let operation: Readonly<Record<string, unknown>>;
  try {
    operation = fieldsOf(await api.dictate.operation(requestId));
  } catch (failure) {
    // With a 404 the piece is sent again. Any other failure leaves open whether a text exists, so
    // it ends the try.
    if (apiErrorOf(failure)?.status === 404) return undefined;
    throw failure;
  }
  const { status, response } = operation;
  // Completed without a text gives an empty string and not undefined, which keeps the piece from
  // being sent again.
  if (status === 'completed') return textOrNull(fieldsOf(response)['text'])?.trim() ?? '';
  if (status === 'closed' || status === 'conflict') return undefined;
  // In any other status the server may still be at work, so the try fails instead of sending the
  // same audio twice. failureMessage shows this text as it stands.
  throw new PersonFacingError(translateNow('dictationShield.stillProcessing'));
}
