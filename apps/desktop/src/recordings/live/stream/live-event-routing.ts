/**
 * Makes of what a stream tells what the person sees: segments, their translation, the words that are just being said, and whether text
 * comes at all.
 */
import { abortableDelay } from '@/foundation/failures/abort';
import { useNotificationsStore } from '@/foundation/failures/notifications';
import { logErrorOnly, reportError } from '@/foundation/failures/report-error';
import { useSettingsStore } from '@/foundation/settings/settings-store';
import {
  clearMeetingNotices,
  dismissMeetingNotices,
  type MeetingNotice,
  showMeetingNotice,
} from '@/recordings/audio/meeting-notices';
import { translateNow } from '@/recordings/translate';
import {
  applySpeakerRevision,
  currentLiveRunId,
  ingestFinalText,
  ingestRealtimeFinal,
  needsTranslation,
  segmentKey,
  type SpeakerRevision,
  spokenText,
} from '../live-segments';
import { type Interim, isRecording, type LivePorts } from '../live-state';
import {
  applyServerTranslation,
  ingestAndTranslate,
  ingestWithServerTranslation,
  translateSegmentPlain,
  translateTurn,
  translationLanguageMatches,
} from '../live-translation';
import type { MeetingTranslation } from '../meeting-translation';
import { turnOffRealtime } from '../stream-choice';
import type { LiveEvent } from './live-clients';
import type { LiveTranscript } from './live-protocol';

interface RoutingHooks {
  /** Somebody's words have come. */
  readonly onText: () => void;
  /** The text of the latest gap comes in the place of this segment. */
  readonly supersede: (segmentId: string) => void;
  /** The server won't hear this device. False when no other one is the reason, so that its text just comes later. */
  readonly onRefused: (code: string) => boolean;
  readonly resumeText: () => unknown;
}

/**
 * An event handed to `route` is dropped once another run is current. The other three make no such
 * check themselves, so whoever ends a run may still call them for it.
 */
export interface LiveRouting {
  readonly route: (event: LiveEvent) => void;
  /** Makes segments of what wasn't said to its end. `isGap` where its text is made once more. */
  readonly keepInterims: (isGap: boolean) => void;
  /** False when they took too long. */
  readonly drainTranslations: (timeoutMs?: number) => Promise<boolean>;
  /** Nobody needs to know any more that the line is gone. */
  readonly forgetTrouble: () => void;
}

const CONTEXT = 'live.disconnect';
export const TEXT_PAUSED_NOTICE = 'textPaused';
const DRAIN_MS = 1500;
const CONTEXT_SEGMENTS = 2;
const CONTEXT_CHARS = 4000;

/** With these no other line helps. */
const LASTING_CODES = new Set([
  'AUTH_REQUIRED',
  'AUTH_INVALID',
  'CONFIG_MISSING',
  'LIVE_PROVIDER_AUTH',
  'LIVE_PROVIDER_NON_RETRYABLE',
]);

/** For the texts of one stretch. What comes after it changes nothing. */
export function createLiveRouting(runId: number, { get, set }: LivePorts, hooks: RoutingHooks): LiveRouting {
  /** By their channel. */
  const interims = new Map<number | undefined, Interim>();
  // Holds work that is still under way. Each promise takes itself out when it settles, so an empty
  // set means that nothing is left to wait for.
  const translations = new Set<Promise<void>>();
  // Whether this stretch has told of a broken line and not taken it back. It is kept apart from
  // the status in the store, which others may change.
  let isBroken = false;

  const isCurrent = () => runId === currentLiveRunId();
  // Compares the number of interims and their texts in order, so that the same words heard again
  // cause no update of the store. A change of times alone is therefore not published until a text
  // changes too.
  const publish = () => {
    const all = sortedInterims(interims);
    const shown = get().interims;
    if (all.length !== shown.length || all.some(({ text }, at) => text !== shown[at]?.text)) set({ interims: all });
  };
  const clearInterim = (channel: number | undefined) => {
    // An event without a channel speaks for the whole line, so the open words of both sides go.
    if (channel === undefined) interims.clear();
    else interims.delete(channel);
    publish();
  };
  // The promise that is kept never rejects, so one failed translation can't make `Promise.all` in
  // `drainTranslations` fail. `settled` may name itself in `finally`, since that callback runs
  // only after the assignment.
  const track = (work: Promise<void>) => {
    // What failed has been reported, and stands in its segment.
    const settled: Promise<void> = work.catch(() => undefined).finally(() => translations.delete(settled));
    translations.add(settled);
  };

  // Goes by start time, so that the segments are written in the order in which they were spoken.
  // With `isGap` each segment made here is handed to `supersede`; an interim that yields none is
  // skipped. The interims are cleared at the end, or the same words would be shown twice.
  const keepInterims = (isGap: boolean) => {
    for (const interim of sortedInterims(interims)) {
      const segment = ingestFinalText(runId, interim);
      if (segment && isGap) hooks.supersede(segment.id);
    }
    clearInterim(undefined);
  };

  // The line

  const forgetTrouble = () => {
    if (isBroken) dismissMeetingNotices([CONTEXT]);
    isBroken = false;
  };
  /** `isDeferred`: no text comes any more, or not for long. */
  const markBroken = (isDeferred = false) => {
    // Repeated attempts tell the person once, but a deferral still gets through after them. Three
    // 'reconnect_attempt' events and then a 'close' thus push two notices: one for reconnecting,
    // then one for deferred text in its place.
    if (!isRecording(get()) || get().stopping || (isBroken && !isDeferred)) return;
    const message = translateNow(isDeferred ? 'liveOffline.deferred' : 'liveOffline.reconnecting');
    const code = isDeferred ? 'LIVE_TEXT_DEFERRED' : 'LIVE_TEXT_RECONNECTING';
    // Logged only on the way from a working line to a broken one; a deferral that follows a
    // reconnecting state adds no second entry.
    if (!isBroken) logErrorOnly(CONTEXT, new Error(code), message);
    // Takes the earlier notice away before the new one is pushed. It also resets `isBroken`, so
    // the flag has to be set after it.
    forgetTrouble();
    isBroken = true;
    set({ status: 'reconnecting', error: null, ...(isDeferred && { textDeferred: true }) });
    useNotificationsStore.getState().push({ message, context: CONTEXT, source: 'network' }, 'warning');
  };
  const markOpen = () => {
    forgetTrouble();
    // Asks the store, because `forgetTrouble` has just reset `isBroken`. A status other than
    // 'reconnecting' stays as it is, so an opening line doesn't turn another state into
    // 'recording'.
    const wasBroken = get().status === 'reconnecting';
    set({ error: null, ...(wasBroken && { status: 'recording', textDeferred: false }) });
  };

  const textPaused = (message: string, stays?: true): MeetingNotice => {
    const label = translateNow('meetingTextPaused.resume');
    const answer = { label, icon: 'play_arrow', run: hooks.resumeText, ...(stays && { stays }) } as const;
    return { kind: TEXT_PAUSED_NOTICE, tone: 'warning', icon: 'speaker_notes_off', message, answers: [answer] };
  };

  const readError = ({ code, message, transient }: Extract<LiveEvent, { type: 'error' }>) => {
    // A transient code of this kind goes on to the general path below and counts as a line that
    // will be tried again.
    if (code.startsWith('CAPTURE_') && !transient) {
      if (!hooks.onRefused(code)) return markBroken(true);
      // The person may leave the text to the other device now, and want it back later.
      showMeetingNotice(textPaused(translateNow('captureNotice.pausedOtherDevice'), true), { again: true });
      return reportError('capture.server', new Error(message), { message });
    }
    if (code === 'FEATURE_DISABLED') turnOffRealtime();
    logErrorOnly('live.streamError', new Error(`${code || 'LIVE_STREAM_ERROR'}: ${message}`));
    markBroken(LASTING_CODES.has(code));
  };

  const tellTextPaused = (sound: boolean, again: boolean) => {
    // Stricter than `isRecording`: the status must be exactly 'recording', so no pause is told
    // while the line is reconnecting.
    if (get().status !== 'recording' || get().stopping) return;
    const message = translateNow(sound ? 'meetingTextPaused.sound' : 'meetingTextPaused.silence');
    const outside = { title: translateNow('meetingTextPaused.title'), body: message, urgent: true };
    // The message outside the app is given only when something is heard, and only the first time;
    // silence and repeats stay within the app.
    showMeetingNotice(textPaused(message), { again: true, ...(sound && !again && { outside }) });
  };

  // Text

  const writeFinal = (event: LiveTranscript) => {
    const { translation, segments } = get();
    const piece = { ...event, turnId: event.segmentId };
    // Where a meeting translation exists, its own switch decides alone, even against the general
    // setting. That setting counts only where there is none.
    if (translation ? !translation.enabled : !needsTranslation()) {
      ingestFinalText(runId, piece);
    } else {
      const target = translation?.targetLanguage || translateTo();
      // Read before this piece is written, so a text is never its own context. The second `slice`
      // keeps the end: of 5000 characters the last 4000 remain, those nearest to the new words.
      const context = segments.slice(-CONTEXT_SEGMENTS).map(spokenText).join(' ').slice(-CONTEXT_CHARS);
      const options = translation ? { ...optionsOf(translation), ...(context && { context }) } : {};
      // A translation that came with the text is used only if its language fits the target;
      // otherwise the text is translated from here.
      const isTranslated = translationLanguageMatches(event.translationLanguage, target);
      const write = isTranslated ? ingestWithServerTranslation : ingestAndTranslate;
      track(write(runId, piece, target, options));
    }
    // Doesn't wait for the translation, so the open words give way to the final text at once.
    clearInterim(event.channel);
  };

  const revise = (event: SpeakerRevision) => {
    const { translation } = get();
    // A revised segment that still has its translation needs no new one.
    const untranslated = applySpeakerRevision(runId, event).filter(({ translated_text: text }) => !text);
    for (const segment of untranslated) {
      const { id, translation_status: status, source_revision: sourceRevision } = segment;
      const text = spokenText(segment);
      // Any other status, such as that of work already begun, starts nothing here, so a revision
      // doesn't translate the same turn twice.
      const isNew = !status || status === 'not_requested' || status === 'superseded';
      if (translation?.enabled && isNew) {
        const options = { ...optionsOf(translation), runId, sourceRevision: sourceRevision ?? 1 };
        track(translateTurn(segmentKey(segment), text, translation.targetLanguage, options));
      } else if (!translation && needsTranslation()) {
        track(translateSegmentPlain(runId, id, text, translateTo(), { mirrorSubtitle: false }));
      }
    }
  };

  const readTranscript = (event: Extract<LiveEvent, { type: 'transcript' }>) => {
    const { isFinal } = event;
    const text = event.text.trim();
    // Blank text counts as no text: it doesn't call `onText`, and the interim shown stays.
    if (!text) return;
    hooks.onText();
    // Tells the two services apart by whether the field exists, even if its value is undefined.
    const isPlaced = 'segmentId' in event;
    if (isFinal && isPlaced) return writeFinal(event);
    if (isFinal) {
      ingestRealtimeFinal(runId, event);
      // Such a text names no channel, so it ends all that was open.
      return clearInterim(undefined);
    }
    // Without a place the channel is undefined, which gives the whole line a single interim under
    // that one key.
    const { channel, startMs, endMs, segmentId } = isPlaced ? event : {};
    interims.set(channel, { text, channel, startMs, endMs, segmentId, createdAt: new Date().toISOString() });
    set({ error: null });
    publish();
  };

  const route = (event: LiveEvent) => {
    switch (event.type) {
      case 'transcript':
        return readTranscript(event);
      case 'transcript_translation': {
        const { translation } = get();
        const { segmentId, translatedText, translationLanguage } = event;
        // Without a segment there is nothing to attach the translation to, and with translation
        // turned off it isn't wanted.
        if (!translation?.enabled || !segmentId) return;
        const target = translation.targetLanguage || translateTo();
        if (!translationLanguageMatches(translationLanguage, target)) return;
        return applyServerTranslation(runId, segmentId, translatedText, target, undefined, translation.epoch);
      }
      case 'speaker_revision':
        return revise(event);
      case 'utterance_end':
        return clearInterim('channel' in event ? event.channel : undefined);
      case 'open':
        // A line that wasn't resumed won't finish the words left open by the last one, so they
        // become segments that the text of the gap may replace. On a resumed line they stay
        // interims and go on.
        if (!('resumed' in event && event.resumed)) keepInterims(true);
        clearMeetingNotices([TEXT_PAUSED_NOTICE]);
        return markOpen();
      case 'reconnect_attempt':
        return markBroken();
      case 'text_paused':
        return tellTextPaused(event.sound, 'again' in event && event.again === true);
      case 'error':
        return readError(event);
      case 'close':
        return markBroken(true);
    }
  };

  return {
    route: (event) => {
      if (isCurrent()) route(event);
    },
    keepInterims,
    forgetTrouble,
    async drainTranslations(timeoutMs = DRAIN_MS) {
      // Started once, before the loop, so the limit holds for the whole wait and not for each
      // round.
      const isLate = abortableDelay(undefined, timeoutMs).then(() => true);
      // `Promise.all` sees only what is in the set at that moment. Work added meanwhile is caught
      // by the next round.
      while (translations.size > 0) {
        if (!(await Promise.race([isLate, Promise.all(translations).then(() => false)]))) continue;
        // Forgets the late work without stopping it, so that a later call doesn't wait for it
        // again.
        translations.clear();
        const message = translateNow('editor.meeting.translationDrainTimeout');
        const failure = new Error('Timed out waiting for live translations to settle');
        reportError('live.translateDrainTimeout', failure, { message, source: 'network' });
        return false;
      }
      return true;
    },
  };
}

const translateTo = () => useSettingsStore.getState().translateTo;

function optionsOf({ sourceLanguage, sessionId, epoch }: MeetingTranslation) {
  return { sourceLanguage, meetingSessionId: sessionId, translationEpoch: epoch };
}

/**
 * An interim without a start goes last: 4200, undefined and 1800 become 1800, 4200, undefined.
 * Those with equal starts keep the order in which their channels were first added.
 */
function sortedInterims(interims: ReadonlyMap<unknown, Interim>): Interim[] {
  const startOf = ({ startMs }: Interim) => startMs ?? Number.MAX_VALUE;
  return [...interims.values()].toSorted((one, other) => startOf(one) - startOf(other));
}
