/**
 * Translates what is said in a live recording, segment by segment. What was said is never lost: it stands in the segment until the
 * translation is there, and again when that fails. After a failure nothing is sent for a moment. An answer that comes when its segment
 * has changed, or the recording is over, comes to nothing.
 */
import { fieldsOf, textOrNull, trimmedText } from '@/domain/unknown-value';
import { api } from '@/foundation/cloud/api/api';
import { abortableDelay } from '@/foundation/failures/abort';
import { reportError } from '@/foundation/failures/report-error';
import { describeError } from '@/foundation/failures/technical-text';
import { baseLanguageCode, sameBaseLanguage } from '@/foundation/i18n/codes';
import { countGuessWords, guessTextLanguage, LANGUAGE_GUESS_MIN_WORDS } from '@/foundation/i18n/guess';
import { translateNow } from '@/recordings/translate';
import type { LiveSegment } from '@/text/transcript/turns';
import {
  appendLiveSegment,
  composeDisplayText,
  isLiveRun,
  type LiveSegmentSink,
  liveSegmentSink,
  prepareLiveSegment,
  segmentKey,
  sendSubtitle,
  type SpokenPiece,
  spokenText,
  updateLiveSegmentById,
} from './live-segments';
import { cleanSegmentText, sameTextLoose } from './live-text';

/** What a meeting says about its translation. */
export interface MeetingTranslationOptions {
  readonly sourceLanguage?: string | undefined;
  /**
   * Without it a request carries the text and the target alone, and the outcome is sent as a
   * subtitle.
   */
  readonly meetingSessionId?: string | undefined;
  readonly translationEpoch?: number | undefined;
  /** What was said before, for the translator to understand. */
  readonly context?: string | undefined;
}

interface TurnOptions extends MeetingTranslationOptions {
  readonly runId: number;
  /**
   * Counts as 1 when left out, like a segment without a revision. The two must agree both when the
   * turn begins and when its answer comes.
   */
  readonly sourceRevision?: number | undefined;
}

const DELAYED_MS = 3000;
/**
 * Turns begun in this time are marked `retry_backoff` and not sent. They don't prolong it, and an
 * answer to an earlier request ends it at once.
 */
const PAUSE_AFTER_FAILURE_MS = 15_000;
const SERVER_TRANSLATION_MS = 1500;

// After a failure

let pause: { readonly until: number; readonly of: LiveSegmentSink } | undefined;

/** A pause ends with the list for which it began. */
function isPausing(): boolean {
  return pause !== undefined && pause.of === liveSegmentSink() && Date.now() < pause.until;
}

// The languages that were heard

interface HeardLanguages {
  /** Of the meeting and its run. */
  readonly key: string;
  /**
   * Base codes. A language detected in a short text is believed if it is in here, or is the target
   * itself.
   */
  readonly seen: Set<string>;
  /** The last one of each channel, and of all. */
  readonly last: Map<string, string>;
}

let heard: HeardLanguages | undefined;

function heardIn({ meetingSessionId, runId }: TurnOptions): HeardLanguages {
  const key = `${meetingSessionId || 'live'}:${runId}`;
  // Replaced, not emptied: a turn on its way holds the old object, so what it learns late doesn't
  // reach the memory of the next meeting or run.
  if (heard?.key !== key) heard = { key, seen: new Set(), last: new Map() };
  return heard;
}

function remember({ seen, last }: HeardLanguages, channel: string, language: string): void {
  const base = baseLanguageCode(language);
  seen.add(base);
  // `any` serves a channel that has not been heard yet. After "en" on `ch0`, a first short text on
  // `ch1` gets "en" as its hint.
  last.set(channel, base).set('any', base);
}

/** For a translation that is switched on, or into another language. */
export function resetTranslationMemory(): void {
  pause = undefined;
  heard = undefined;
}

/** Regional forms can't be told apart, so they never match. */
export function translationLanguageMatches(language: string | null | undefined, target: string): boolean {
  // A target "pt-BR" gives false even for a text in "pt-BR", while a target "pt" is compared by
  // its base language.
  return !target.includes('-') && sameBaseLanguage(language, target);
}

// One segment of a meeting

/** `turnKey` is the segment's `turn_id`, or its `id`. */
export async function translateTurn(
  turnKey: string,
  sourceText: string,
  target: string,
  options: TurnOptions,
): Promise<void> {
  const { runId, sourceRevision = 1, translationEpoch = 1, meetingSessionId } = options;
  const sink = liveSegmentSink();
  // Looked up anew each time, since an update puts a new object in the place of the segment.
  const find = () => sink.getSegments().find((segment) => segmentKey(segment) === turnKey);
  const isSameText = (segment: LiveSegment) => (segment.source_revision ?? 1) === sourceRevision;
  // Revision and epoch together tell whether an answer still fits. Once a segment was asked for
  // under epoch 2, an answer to its request of epoch 1 is dropped.
  const isAsked = (segment: LiveSegment) =>
    isSameText(segment) && (segment.translation_epoch ?? 1) === translationEpoch;
  const isWanted = () => {
    const segment = find();
    return isLiveRun(runId) && segment !== undefined && isAsked(segment);
  };
  const begun = find();
  // The epoch isn't compared here: a segment translated under an older epoch may be asked for
  // again, and `begin` then gives it the new one.
  if (!isLiveRun(runId) || !begun || !isSameText(begun)) return;

  const given = baseLanguageCode(options.sourceLanguage) === 'auto' ? undefined : options.sourceLanguage || undefined;
  const isShort = countGuessWords(sourceText) < LANGUAGE_GUESS_MIN_WORDS;
  const languages = heardIn(options);
  // Channel 0 is a channel of its own, `ch0`; a segment with null or no channel shares `any`.
  const channel = begun.channel == null ? 'any' : `ch${begun.channel}`;
  const lastHeard = () => languages.last.get(channel) ?? languages.last.get('any');
  const guess = given ? null : guessTextLanguage(sourceText);
  // Remembered before the request goes out, so that a short text said meanwhile can already use it
  // as a hint.
  if (guess) remember(languages, channel, guess);

  const asked = {
    source_text: sourceText,
    target_language: target,
    source_revision: sourceRevision,
    translation_epoch: translationEpoch,
  };
  // Needs the same revision but not the same epoch, and stamps `asked` on the segment. From then
  // on `isAsked` holds for this call and fails for a call of another epoch.
  const begin = (changes: Partial<LiveSegment>) =>
    sink.updateSegment(turnKey, (segment) => (isSameText(segment) ? { ...segment, ...asked, ...changes } : segment));
  const end = (changes: (segment: LiveSegment) => Partial<LiveSegment>) =>
    sink.updateSegment(turnKey, (segment) => (isAsked(segment) ? { ...segment, ...changes(segment) } : segment));
  const showSubtitle = () => {
    const segment = find();
    if (!meetingSessionId && segment && isWanted()) sendSubtitle(segment);
  };

  const known = given ?? guess;
  // Comes before the check for a pause, because a text already in the target language needs no
  // server and shouldn't count as failed.
  if (sameBaseLanguage(known, target)) {
    begin({ text: sourceText, source_language: known, translation_status: 'same_language', translation_error: null });
    return showSubtitle();
  }
  if (isPausing()) {
    begin({ translation_status: 'failed', translation_error: 'retry_backoff' });
    return showSubtitle();
  }

  begin({ source_language: given ?? 'auto', translation_status: 'translating', translation_error: null });
  sink.setTranslationStatus('translating');
  // Changes what is shown, not the request: it goes on, and its answer can still turn a delayed
  // segment into a final one.
  const delayed = setTimeout(() => {
    if (!isWanted()) return;
    end(({ translation_status: status }) => (status === 'translating' ? { translation_status: 'delayed' } : {}));
    sink.setTranslationStatus('delayed');
  }, DELAYED_MS);

  try {
    // A few words tell no language, but the speaker has hardly changed theirs.
    const last = isShort ? lastHeard() : undefined;
    // The target is no use as a source. With the target "es", a last heard "es" gives no hint, so
    // the language is left to be detected; a last heard "en" is passed on.
    const hint = given ?? (sameBaseLanguage(last, target) ? undefined : last);
    // Made of the segment, its revision, the epoch and the target, so asking again for the same
    // thing gives the same key, such as `m:7:1:2:fr`. It also serves as the translation's id when
    // the answer brings none.
    const key = [meetingSessionId || 'live', turnKey, sourceRevision, translationEpoch, target].join(':');
    const answer = await askForTranslation(sourceText, target, hint, turnKey, key, options);
    const detected = answer.sourceLanguage;
    // A few words are easily taken for the wrong language. One that is neither the target nor
    // heard before is left out of the segment, but the translation itself is still used.
    const isTrusted =
      !isShort || !detected || sameBaseLanguage(detected, target) || languages.seen.has(baseLanguageCode(detected));
    // Short texts teach nothing, so one wrong detection can't enter `seen` and make the next one
    // look believable.
    if (!isShort && !given && detected) remember(languages, channel, detected);
    // Stands before the check below: an answer that nobody wants any more still shows that the
    // service works again.
    pause = undefined;
    if (!isWanted()) return;
    const language = isTrusted ? detected : undefined;
    const translation = cleanSegmentText(answer.text);
    end((segment) => {
      // An answer that reads like the original counts as no translation, whatever language was
      // detected. An empty one ends as `empty_translation`, with the spoken text shown and no
      // pause begun.
      const isSame = sameBaseLanguage(language, target) || sameTextLoose(translation ?? '', sourceText);
      if (isSame) return { ...asSpoken(segment), source_language: language ?? lastHeard() ?? segment.source_language };
      return {
        text: translation ?? spokenText(segment),
        translated_text: translation,
        source_language: language ?? segment.source_language,
        target_language: answer.targetLanguage ?? target,
        translation_id: answer.id ?? key,
        translation_status: translation ? 'final' : 'failed',
        translation_error: translation ? null : 'empty_translation',
        translated_at: new Date().toISOString(),
      };
    });
    // Must follow `end`: the sink may look at the segments, and this one would still count as
    // waiting if it were told earlier.
    sink.setTranslationStatus('ready');
    showSubtitle();
  } catch (failure) {
    // A failure for a changed segment or an ended run is neither reported nor followed by a pause.
    if (!isWanted()) return;
    reportError('live.translate', failure, { message: translateNow('editor.meeting.translationTurnFailed') });
    pause = { until: Date.now() + PAUSE_AFTER_FAILURE_MS, of: sink };
    const error = describeError(failure);
    end((segment) => ({ text: spokenText(segment), translation_status: 'failed', translation_error: error }));
    sink.setTranslationStatus('error', error);
    showSubtitle();
  } finally {
    // Without this the timer would go off after a quick answer too and set the sink to `delayed`,
    // as `isWanted` still holds for a finished segment.
    clearTimeout(delayed);
  }
}

async function askForTranslation(
  text: string,
  target: string,
  source: string | undefined,
  turnId: string,
  key: string,
  { meetingSessionId, context, sourceRevision = 1, translationEpoch = 1 }: TurnOptions,
) {
  const ofMeeting = {
    source_language: source,
    context,
    idempotency_key: key,
    meeting_session_id: meetingSessionId,
    turn_id: turnId,
    source_revision: sourceRevision,
    translation_epoch: translationEpoch,
  };
  // An empty or absent session id spreads nothing, so context, key, revision and epoch go along
  // only for a meeting.
  const body = { text, target_language: target, ...(meetingSessionId && ofMeeting) };
  const answer = fieldsOf(await api.translate.translate(body));
  return {
    text: textOrNull(answer['text']) ?? '',
    sourceLanguage: textOrNull(answer['source_language']) || undefined,
    targetLanguage: textOrNull(answer['target_language']) || undefined,
    id: textOrNull(answer['translation_id']) || undefined,
  };
}

/** The changes for a segment that needs no translation. */
function asSpoken(segment: LiveSegment): Partial<LiveSegment> {
  // Puts the spoken text back where a translation may have stood. `source_language` isn't touched;
  // the callers add what they know.
  return {
    text: spokenText(segment),
    translated_text: null,
    translation_status: 'same_language',
    translation_error: null,
  };
}

// Texts of the resumable stream

/** Ends with the translation. */
export async function ingestAndTranslate(
  runId: number,
  piece: SpokenPiece,
  target: string,
  options: MeetingTranslationOptions = {},
): Promise<void> {
  const segment = appendSpoken(runId, piece);
  // The segment is in the list before anything is awaited, so texts keep the order in which they
  // were said, however late their translations come.
  if (segment) await translateTurn(segmentKey(segment), segment.text, target, { ...options, runId });
}

/** For a server that translates, at once or a moment later. `piece.translatedText` is empty until then. */
export async function ingestWithServerTranslation(
  runId: number,
  piece: SpokenPiece & { readonly sourceLanguage?: string | undefined },
  target: string,
  options: MeetingTranslationOptions = {},
): Promise<void> {
  const segment = appendSpoken(runId, piece);
  if (!segment) return;
  const { translationEpoch = 1, sourceLanguage: meetingLanguage } = options;
  const { sourceLanguage } = piece;
  const key = segmentKey(segment);
  const sink = liveSegmentSink();
  const update = (changes: Partial<LiveSegment>) =>
    sink.updateSegment(key, (now) => ({ ...now, translation_epoch: translationEpoch, ...changes }));
  if (cleanSegmentText(piece.translatedText ?? '') !== null) {
    // Writes just the epoch. A segment without one counts as 1, so with epoch 3 the call below
    // would otherwise refuse its own translation.
    update({});
    return applyServerTranslation(runId, key, piece.translatedText ?? '', target, sourceLanguage, translationEpoch);
  }
  const languages = {
    ...(sourceLanguage && { source_language: sourceLanguage }),
    target_language: target,
  };
  // One match is enough. With the target "es", a piece that names no language is left as spoken if
  // the meeting says "es" or the text is guessed to be.
  const spoken = [sourceLanguage, meetingLanguage, guessTextLanguage(segment.text)];
  if (spoken.some((language) => sameBaseLanguage(language, target))) {
    return update({ ...languages, translation_status: 'same_language' });
  }
  update({ ...languages, translation_status: 'translating' });
  await abortableDelay(undefined, SERVER_TRANSLATION_MS);
  const now = sink.getSegments().find((other) => segmentKey(other) === key);
  // The server's translation has made it final in the meantime, or the segment is gone; either way
  // there is nothing left to ask for.
  if (now?.translation_status !== 'translating' || now.translated_text) return;
  // Read after the wait, together with the text below. If the text was revised meanwhile, the
  // request is for the new words and their revision.
  const sourceRevision = now.source_revision ?? 1;
  await translateTurn(key, spokenText(now), target, { ...options, runId, sourceRevision });
}

function appendSpoken(runId: number, piece: SpokenPiece): LiveSegment | null {
  const text = isLiveRun(runId) ? cleanSegmentText(piece.text) : null;
  // The server's translation is left out here even if it came along; `applyServerTranslation` adds
  // it, so that both ways of arriving follow the same rules.
  const segment = text === null ? null : prepareLiveSegment({ ...piece, text, sourceText: text, translatedText: null });
  if (segment) appendLiveSegment(segment, { mirrorSubtitle: false });
  return segment;
}

/** Given an epoch, only a segment of the same one takes it. */
export function applyServerTranslation(
  runId: number,
  turnKey: string,
  translation: string,
  target: string,
  sourceLanguage?: string,
  epoch?: number,
): void {
  const text = cleanSegmentText(translation);
  if (!isLiveRun(runId) || text === null) return;
  const sink = liveSegmentSink();
  sink.updateSegment(turnKey, (segment) => {
    const isOther = epoch !== undefined && (segment.translation_epoch ?? 1) !== epoch;
    if (isOther || segment.translation_status === 'superseded') return segment;
    // Taken before `text` is overwritten, and kept as `source_text`, so that the original can
    // still be shown.
    const said = spokenText(segment);
    if (sameTextLoose(text, said)) return { ...segment, ...asSpoken(segment), target_language: target };
    return {
      ...segment,
      text,
      translated_text: text,
      source_text: said,
      ...(sourceLanguage && { source_language: sourceLanguage }),
      target_language: target,
      translation_status: 'final',
      translation_error: null,
      translated_at: new Date().toISOString(),
    };
  });
  sink.setTranslationStatus('ready');
}

// Without a meeting's translation

/** Shows a segment as the person's own settings want live text. */
export async function translateSegmentPlain(
  runId: number,
  segmentId: string,
  text: string,
  target: string,
  { mirrorSubtitle = true } = {},
): Promise<void> {
  const said = cleanSegmentText(text);
  const find = () =>
    liveSegmentSink()
      .getSegments()
      .find(({ id }) => id === segmentId);
  const begun = find();
  if (said === null || !begun) return;
  // Compared with the segment as it was at the start, so two absent values match. A new revision
  // or epoch makes the answer void.
  const isWanted = () => {
    const now = find();
    return (
      isLiveRun(runId) &&
      now?.source_revision === begun.source_revision &&
      now?.translation_epoch === begun.translation_epoch
    );
  };
  try {
    const answer = await api.translate.translate({ text: said, target_language: target });
    const translation = trimmedText(fieldsOf(answer)['text']);
    if (!isWanted()) return;
    updateLiveSegmentById(runId, segmentId, (segment) => ({
      ...segment,
      text: composeDisplayText(said, translation) || said,
      source_text: said,
      translated_text: translation || null,
    }));
  } catch (failure) {
    // The segment stays as it was. No pause begins and no status changes, unlike in
    // `translateTurn`.
    reportError('live.translate', failure);
  }
  // Looked up again for the updated text. After a failure the subtitle is sent too, with what the
  // segment still shows.
  const now = find();
  if (mirrorSubtitle && now && isWanted()) sendSubtitle(now);
}
