/** One recording whose text is shown while it is made. It keeps no sound, and writes no note. */
import { create } from 'zustand';
import { randomHexId } from '@/domain/random-id';
import { restAuthTokenFor } from '@/foundation/cloud/api/api';
import { liveWebSocketBaseUrl } from '@/foundation/cloud/api/api-routing';
import { apiClientIdentifier } from '@/foundation/cloud/api/app-version';
import { forceSessionRefresh } from '@/foundation/cloud/api/session-renewal';
import { apiSessionToken } from '@/foundation/cloud/api/session-token';
import { personFacingMessage } from '@/foundation/failures/person-facing';
import { useSettingsStore } from '@/foundation/settings/settings-store';
import { acquireSharedMicrophone, type SharedMicLease } from '@/recordings/audio/shared-microphone';
import { CaptureGuard } from '@/recordings/capture/capture-guard';
import { acquireCaptureLease, type CaptureLeaseHandle } from '@/recordings/capture/capture-lease';
import {
  applySpeakerRevision,
  bindLiveSegmentSink,
  ingestFinalText,
  ingestRealtimeFinal,
  nextLiveRunId,
  segmentKey,
} from '@/recordings/live/live-segments';
import {
  applyServerTranslation,
  ingestAndTranslate,
  ingestWithServerTranslation,
  resetTranslationMemory,
  translationLanguageMatches,
} from '@/recordings/live/live-translation';
import {
  chosenTranslation,
  type MeetingTranslation,
  withTranslationEnabled,
  withTranslationStatus,
  withTranslationTarget,
} from '@/recordings/live/meeting-translation';
import type { OnAudioGap } from '@/recordings/live/stream/audio-gaps';
import { resetConnectionEpochs } from '@/recordings/live/stream/connection-epochs';
import type { LiveStreamEvent } from '@/recordings/live/stream/live-protocol';
import { LiveStreamClient } from '@/recordings/live/stream/live-stream-client';
import { RealtimeStreamClient, type RealtimeStreamEvent } from '@/recordings/live/stream/realtime-stream-client';
import type { LiveSegment } from '@/text/transcript/turns';

export type Service = 'resumable' | 'realtime';

/**
 * Both ends are positions in the audio in milliseconds, not times of day. The end is null for as
 * long as the gap is open.
 */
interface Gap {
  readonly from: number;
  readonly to: number | null;
}

interface RunState {
  readonly status: 'idle' | 'starting' | 'recording' | 'reconnecting';
  readonly segments: readonly LiveSegment[];
  /** What isn't said to its end, by channel. */
  readonly interim: Readonly<Record<string, string>>;
  readonly gaps: readonly Gap[];
  readonly translation: MeetingTranslation;
  readonly told: readonly string[];
  /** From the beginning of the latest word to its text. */
  readonly delayMs: number | null;
}

/**
 * What a new run wipes. Status and translation are left out on purpose of startRun, which sets
 * them itself and so keeps the chosen language from one run to the next.
 */
const EMPTY = { segments: [], interim: {}, gaps: [], told: [], delayMs: null } as const;

export const useRun = create<RunState>()(() => ({
  ...EMPTY,
  status: 'idle',
  translation: chosenTranslation({ enabled: false, targetLanguage: 'es', sessionId: '' }),
}));

const { getState: get, setState: set } = useRun;

/**
 * Keeps the latest twenty lines: nineteen old ones and the new one. The twenty-first pushes out
 * the first.
 */
const tell = (line: string) => set(({ told }) => ({ told: [...told.slice(-19), line] }));

/**
 * What a run holds from its start until stopRun gives it back.
 */
interface Running {
  readonly client: LiveStreamClient | RealtimeStreamClient;
  readonly microphone: SharedMicLease;
  readonly lease: CaptureLeaseHandle;
  readonly guard: CaptureGuard;
}

/**
 * Kept outside the store because nothing renders it. Callbacks read it when they are called, and
 * find undefined before a run is set up and after it has been stopped.
 */
let running: Running | undefined;

/**
 * Sets up the list before anything can deliver text, then takes the lease, then the microphone. If
 * the microphone is refused, the lease already taken is released, the status returns to idle and
 * the reason is told. The status is “starting” before the first wait, so the page locks its choice
 * of service at once.
 */
export async function startRun(service: Service): Promise<void> {
  const runId = nextLiveRunId();
  const sessionId = randomHexId();
  resetConnectionEpochs();
  bindList();
  set(({ translation }) => ({ ...EMPTY, status: 'starting', translation: { ...translation, sessionId } }));
  let lease: CaptureLeaseHandle | undefined;
  try {
    // Reads running at the time of the loss, since the guard is made later than this callback.
    const onLost = () => running?.guard.pauseForLease();
    const onRegained = () => tell('This device has the lease again.');
    lease = await acquireCaptureLease('meeting', sessionId, { onLost, onRegained });
    const microphone = await acquireSharedMicrophone(useSettingsStore.getState().audioDevice);
    const client = openClient(service, runId, sessionId, lease);
    // The guard decides when to pause, resume or stop; these functions carry it out. Pausing
    // capture merely stops the sending here, and the microphone stays held until stopRun.
    const guard = new CaptureGuard({
      kind: 'meeting',
      pauseCapture: () => void client.pauseTransmission('silence'),
      pauseTransmission: (reason) => void client.pauseTransmission(reason),
      resumeTransmission: resumeText,
      // A sleep of 4600 ms is told as 5 s, an unknown length as 0 s.
      wake: (sleptMs) => tell(`The computer slept for ${Math.round((sleptMs ?? 0) / 1000)} s.`),
      stop: () => void stopRun(),
      absent: () => tell('Nobody answered.'),
    });
    running = { client, microphone, lease, guard };
    set({ status: 'recording' });
    // Comes after running is set, because the handling of events looks there for the guard and the
    // client.
    client.start(microphone.stream);
  } catch (failure) {
    lease?.release();
    set({ status: 'idle' });
    tell(personFacingMessage(failure));
  }
}

/**
 * Clears running before the first wait, so a second call, say from the guard while the button was
 * pressed, finds nothing and returns. The client gets to finish before microphone and lease are
 * released. Finished segments stay on show; unfinished text is dropped.
 */
export async function stopRun(): Promise<void> {
  const ended = running;
  running = undefined;
  if (!ended) return;
  const { client, microphone, lease, guard } = ended;
  guard.dispose();
  const end = client instanceof LiveStreamClient ? client.requestStop() : client.finish();
  // A failed ending is told and swallowed, or the two releases below would be skipped.
  await end.catch((failure: unknown) => tell(String(failure)));
  microphone.release();
  lease.release();
  set({ status: 'idle', interim: {} });
}

/**
 * The lease has to be active before the client sends again: if ensureActive fails, the client
 * isn't resumed. Both the guard and the page's button come here; without a run nothing happens.
 */
export async function resumeText(): Promise<void> {
  await running?.lease.ensureActive();
  await running?.client.resumeTransmission();
}

/** An empty one switches the translation off. */
export function translateInto(language: string): void {
  // Choosing a language also switches the translation on. During a run, write and follow use the
  // new choice from the next event on, as they ask languageNow each time.
  resetTranslationMemory();
  set(({ translation }) => {
    if (!language) return { translation: withTranslationEnabled(translation, false) };
    return { translation: withTranslationTarget(withTranslationEnabled(translation, true), language) };
  });
}

/**
 * Lets the shared segment code read and change this page's store. Updates build new arrays, as the
 * store's readers notice a change by identity; in updateSegment, segments with another key stay
 * the same objects.
 */
function bindList(): void {
  bindLiveSegmentSink({
    getSegments: () => get().segments,
    getStatus: () => get().status,
    appendSegment: (segment) => set(({ segments }) => ({ segments: [...segments, segment] })),
    replaceSegments: (segments) => set({ segments }),
    updateSegment: (key, change) =>
      set(({ segments }) => ({
        segments: segments.map((segment) => (segmentKey(segment) === key ? change(segment) : segment)),
      })),
    setTranslationStatus: (status, error) =>
      set(({ translation, segments }) => ({
        translation: withTranslationStatus(translation, segments, status, error),
      })),
    onSegmentAppended: () => undefined,
  });
}

// The streams

const onAudioGap: OnAudioGap = (kind, { audioMs }) =>
  set(({ gaps }) => {
    // A gap opened at 12000 and ended at 15000 becomes 12000 to 15000. Ended at 12000, it has no
    // length and is removed again. An end with no gap in the list leaves it empty.
    if (kind === 'open') return { gaps: [...gaps, { from: audioMs, to: null }] };
    const open = gaps.at(-1);
    const others = gaps.slice(0, -1);
    return { gaps: open && audioMs > open.from ? [...others, { ...open, to: audioMs }] : others };
  });

/**
 * Both clients get the address as a function, so each call builds it from the session token and
 * language of that moment.
 */
function openClient(service: Service, runId: number, sessionId: string, lease: CaptureLeaseHandle) {
  const addressOf = (fields: Readonly<Record<string, string | undefined>>) => {
    const common = { token: restAuthTokenFor(apiSessionToken()), session_id: sessionId, capture_lease_id: lease.id };
    const given = Object.entries({ ...fields, ...common, client: apiClientIdentifier() });
    // Drops fields without a value; URLSearchParams would otherwise write “undefined” as text.
    // With the translation off, translate_to is thus absent.
    const query = given.filter((field): field is [string, string] => Boolean(field[1]));
    const path = service === 'realtime' ? 'realtime' : 'stream';
    return `${liveWebSocketBaseUrl()}/v1/live/${path}?${new URLSearchParams(query).toString()}`;
  };
  if (service === 'realtime') {
    const fields = { mode: 'transcribe', output_mode: 'original', source: 'mic', capture_kind: 'meeting' };
    return new RealtimeStreamClient({
      url: () => addressOf(fields),
      onEvent: (event) => follow(runId, event),
      refreshToken: forceSessionRefresh,
      safeguards: true,
      onAudioGap,
    });
  }
  return new LiveStreamClient({
    url: () => addressOf({ speakers: 'after', translate_to: languageNow() }),
    channels: 1,
    onEvent: (event) => follow(runId, event),
    onAudioGap,
  });
}

function languageNow(): string | undefined {
  const { enabled, targetLanguage } = get().translation;
  return enabled ? targetLanguage : undefined;
}

/**
 * Turns events of either client into changes of the store. The runId from startRun goes along with
 * each text, so the segment code knows which run it belongs to.
 */
function follow(runId: number, event: LiveStreamEvent | RealtimeStreamEvent): void {
  switch (event.type) {
    case 'open':
      return set({ status: 'recording' });
    case 'transcript':
      if ('endMs' in event) noteDelay(event.endMs);
      // Unfinished text replaces the former one of its channel, as “one” gives way to “one two”. A
      // final text clears all channels.
      set({ interim: event.isFinal ? {} : { ...get().interim, [channelOf(event)]: event.text } });
      return void (event.isFinal && write(runId, event));
    case 'transcript_translation': {
      const target = languageNow();
      const { segmentId, translatedText, translationLanguage } = event;
      // Ignores a translation that comes after the choice has changed: one in Spanish is of no use
      // once French is chosen.
      if (!target || !segmentId || !translationLanguageMatches(translationLanguage, target)) return;
      return applyServerTranslation(runId, segmentId, translatedText, target, undefined, get().translation.epoch);
    }
    case 'speaker_revision':
      return void applySpeakerRevision(runId, event);
    case 'reconnect_attempt':
      set({ status: 'reconnecting' });
      return tell('cause' in event ? `The line is gone: ${event.cause}.` : 'The line is gone.');
    case 'text_paused':
      return tell(event.sound ? 'Something is heard, but nobody speaks.' : 'Nobody speaks, so nothing is sent.');
    case 'error':
      // A lasting capture error is treated like a lost lease; a transient one is merely told.
      if (event.code.startsWith('CAPTURE_') && !event.transient) running?.guard.pauseForLease();
      return tell(`${event.code}: ${event.message}`);
    case 'close':
      return tell('There will be no more text.');
    default:
  }
}

function channelOf(event: object): string {
  return 'channel' in event ? String(event.channel) : '';
}

type Transcript = Extract<LiveStreamEvent | RealtimeStreamEvent, { type: 'transcript' }>;

/**
 * Events without a segmentId take the realtime way and are never translated here. Others are
 * stored as they are when no language is chosen. Otherwise a translation that came along in the
 * right language is used; with French chosen and a Spanish one delivered, ingestAndTranslate takes
 * over.
 */
async function write(runId: number, event: Transcript): Promise<void> {
  if (!('segmentId' in event)) return ingestRealtimeFinal(runId, event);
  const target = languageNow();
  if (!target) return void ingestFinalText(runId, event);
  // Read before the wait, so the whole step works with the session and epoch that held when the
  // text arrived.
  const { sourceLanguage, sessionId: meetingSessionId, epoch: translationEpoch } = get().translation;
  const options = { sourceLanguage, meetingSessionId, translationEpoch };
  const isTranslated = translationLanguageMatches(event.translationLanguage, target);
  await (isTranslated ? ingestWithServerTranslation : ingestAndTranslate)(runId, event, target, options);
}

/** So long the cloud takes a number for. */
const WORD_MS = 500;

/**
 * Measures for the resumable client alone, whose timeline the end of the text can be compared
 * with.
 */
function noteDelay(endMs: number | undefined): void {
  const client = running?.client;
  if (endMs === undefined || !(client instanceof LiveStreamClient)) return;
  // With the timeline at 12300 and an end at 11900, 400 ms have passed since the word ended;
  // adding WORD_MS counts from its beginning and gives 900.
  set({ delayMs: Math.round(client.timelineNowMs - endMs + WORD_MS) });
}
