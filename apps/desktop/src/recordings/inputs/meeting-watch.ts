/** One watch over the sound of a meeting: each look follows the streams, asks the detectors and shows what has changed. */
import { hasLiveAudioTrack } from '@/recordings/audio/input-only-audio';
import type { NoticeAnswer } from '@/recordings/audio/meeting-notices';
import { translateNow } from '@/recordings/translate';
import type { MeetingDependencies } from './input-health-dependencies';
import {
  endMicSilence,
  endNoVoiceWarning,
  followUnheardOthers,
  hideSystemWarning,
  noteSystemSound,
  warnOfLongSilence,
  warnOfNoVoice,
  warnOfSilentMic,
  warnOfSilentSystem,
} from './input-warnings';
import { type LevelReaders, createLevelReaders } from './level-readers';
import { AUDIBLE, SPEAKS, hasLasted } from './loudness';
import { type MeetingInputHealth, micDisplayName, useMeetingInputHealthStore } from './meeting-input-store';
import {
  type MeetingMode,
  type MicHearing,
  type SilentStretch,
  beginMicHearing,
  changeMic,
  ended,
  hasMicSound,
  hearMic,
  micSilentSince,
  muteMic,
  trustMic,
} from './mic-detector';
import { type SwitchInput, notifyInInbox, zeroInputWatcher } from './mic-fallback';
import { type MicSource, isSameSource, micLabelOf, sourceOf } from './mic-label';
import {
  type NoVoiceTimer,
  longSilenceMinutes,
  minutesWithoutVoice,
  snoozeTimer,
  startNoVoiceTimer,
} from './silence-times';
import type { Standby } from './standby-step';
import { type StandbyWatch, watchStandby } from './standby-watch';
import {
  type SystemHearing,
  areOthersUnheard,
  beginSystemHearing,
  hearSystem,
  isSystemSilent,
  systemLostSince,
} from './system-audio-detector';

/**
 * What a capture gives its watch. When `door.inputs()` answers, its streams are followed;
 * `captureStream` stands in for the microphone only in "presencial" mode without such an answer.
 */
export interface MeetingWatchOptions {
  readonly mode: MeetingMode;
  readonly captureStream?: MediaStream | null;
  readonly switchTo: SwitchInput;
  /** On the notice that the computer's sound is missing. */
  readonly retryAnswer: () => NoticeAnswer;
}

/** What a watch knows of its meeting, and hands on to the next one. */
export interface KnownMeeting {
  readonly microphone?: MicSource;
  /**
   * True lets the first stream of the next watch pass as heard at once, unless it comes from
   * another microphone than the known one.
   */
  readonly wasMicHeard?: boolean;
  readonly system?: SystemHearing;
  readonly standby?: Standby;
  readonly hasHeardAnything?: boolean;
  /** The app has looked for another microphone by itself. */
  readonly hasFallenBack?: boolean;
  readonly stretches: readonly SilentStretch[];
}

/** What the meeting tells of itself. */
export interface MeetingFacts {
  readonly recordingId: () => string | null;
  /** The name of the app in which it takes place. */
  readonly app: () => string | null;
}

/**
 * The state of one watch. The functions here change its fields in place, while the hearings in
 * `mic` and `system` are replaced by new objects on each step.
 */
export interface MeetingWatch extends MeetingWatchOptions {
  readonly door: MeetingDependencies;
  readonly facts: MeetingFacts;
  readonly known: KnownMeeting;
  readonly readers: LevelReaders;
  readonly standby: StandbyWatch;
  readonly over: AbortController;
  /** Ends the search for another microphone. */
  search: AbortController;
  /**
   * Missing while no search may begin: when the watch started muted, after `stopSearch`, or once
   * the meeting has had its search.
   */
  watchZeros?: (now: number, level: number) => boolean;
  isFallingBack: boolean;
  hasFallenBack: boolean;
  mic: MicHearing;
  /** The last one that was there. */
  micStream?: MediaStream;
  microphone?: MicSource;
  /** The last one that was there, too. */
  systemStream?: MediaStream;
  system?: SystemHearing;
  voice: NoVoiceTimer;
  hasHeardAnything: boolean;
}

const read = useMeetingInputHealthStore.getState;
const show = useMeetingInputHealthStore.setState;

/**
 * Sets up the state with its clocks at the present time; nothing is heard before the first
 * `lookAtMeeting`. What `known` says of the microphone is weighed later, when a stream arrives to
 * compare it with.
 */
export function createMeetingWatch(
  options: MeetingWatchOptions,
  door: MeetingDependencies,
  facts: MeetingFacts,
  known: KnownMeeting,
): MeetingWatch {
  const now = door.now();
  const over = new AbortController();
  const readers = createLevelReaders(door.createReader);
  const { micMuted } = read();
  const watch: MeetingWatch = {
    ...options,
    door,
    facts,
    known,
    readers,
    standby: watchStandby(door, readers, over.signal, known.standby),
    over,
    search: new AbortController(),
    isFallingBack: false,
    hasFallenBack: known.hasFallenBack === true,
    mic: beginMicHearing(options.mode, now, micMuted),
    voice: startNoVoiceTimer(now),
    hasHeardAnything: known.hasHeardAnything === true,
  };
  if (!micMuted) watchForZeros(watch);
  return watch;
}

/** Gives what the next watch of the same meeting should know. */
export function endMeetingWatch(watch: MeetingWatch): KnownMeeting {
  // Aborting `over` reaches the standby watch through its signal. The search has a controller of
  // its own, so it needs its own stop.
  watch.over.abort();
  stopSearch(watch);
  watch.readers.keep([]);
  const { known, mic, microphone, system, standby, hasHeardAnything, hasFallenBack } = watch;
  // A watch that ended before it got a microphone passes on the earlier knowledge; its own fresh
  // `wasHeard`, still false, would wipe that out. An open silence is closed here, because the next
  // watch puts these stretches before its own and would never end one of them.
  return {
    microphone: microphone ?? known.microphone,
    wasMicHeard: microphone ? mic.wasHeard : known.wasMicHeard,
    system: system ?? known.system,
    standby: standby.state(),
    hasHeardAnything,
    hasFallenBack,
    stretches: [...known.stretches, ...ended(mic.stretches, watch.door.now())],
  };
}

// Another microphone in the place of one that gives nothing

function watchForZeros(watch: MeetingWatch): void {
  // An aborted controller can't be used again, so each start of the clock gets a new one. After
  // one search no other begins, not even in the next watch, since `hasFallenBack` is handed on.
  stopSearch(watch);
  if (watch.hasFallenBack) return;
  watch.search = new AbortController();
  const { switchTo, search, door } = watch;
  watch.watchZeros = zeroInputWatcher({
    kind: 'meeting',
    switchTo,
    notify: notifyInInbox,
    listening: door,
    signal: search.signal,
  });
}

export function stopSearch(watch: MeetingWatch): void {
  watch.search.abort();
  watch.watchZeros = undefined;
}

// One look

export function lookAtMeeting(watch: MeetingWatch): void {
  const now = watch.door.now();
  // The streams come first: a new microphone resets the hearing and may restart the zero clock,
  // and the level read below must count for the new one.
  const { mic, system, standby } = followStreams(watch, now);
  const micLevel = watch.readers.read(mic);
  // Without a microphone level the look ends here, so the voice timer, the system hearing and the
  // shown health stay as they were.
  if (micLevel === null) return;
  const { micMuted } = read();
  // True from the start of the search, and afterwards only if it took another microphone. The next
  // line therefore remembers even a search that found nothing.
  watch.isFallingBack = !micMuted && watch.watchZeros?.(now, micLevel) === true;
  watch.hasFallenBack ||= watch.isFallingBack;
  const systemLevel = watch.readers.read(system);
  // Either side counts as voice, each with its own threshold. A missing system level counts as
  // zero.
  listenForVoice(watch, now, micLevel >= SPEAKS || (systemLevel ?? 0) >= AUDIBLE);

  // The mute must be taken in before the level. Leaving mute sets the silence clocks to `now`, so
  // a room muted for five minutes still gets a full minute of quiet before it counts as silent.
  watch.mic = hearMic(muteMic(watch.mic, micMuted, now), now, micLevel);
  if (hasMicSound(watch.mic)) endMicSilence(watch.door);
  if (watch.system && system && systemLevel !== null) {
    watch.system = hearSystem(watch.system, now, systemLevel, micLevel);
    if (systemLevel > 0) noteSystemSound(systemLevel >= AUDIBLE);
    watch.standby.look({ now, system, systemLevel, zerosSince: watch.system.zerosSince, stream: standby });
  }
  // Without a system level the old hearing is withheld, so no alert or loss is shown from stale
  // data.
  showHealth(watch, now, systemLevel === null ? undefined : watch.system);
}

interface Streams {
  readonly mic: MediaStream | null;
  readonly system: MediaStream | null;
  readonly standby: MediaStream | null;
}

/**
 * Finds the current streams and notes changes. A stream that is missing for a while stays
 * remembered in the watch, so the same object coming back doesn't count as new.
 */
function followStreams(watch: MeetingWatch, now: number): Streams {
  const { door, mode, captureStream = null, micStream } = watch;
  const inputs = door.inputs();
  // A capture that nobody mixes or relays is the microphone itself.
  const isCapture = mode === 'presencial' && (!micStream || micStream === captureStream);
  const mic = inputs ? inputs.mic : isCapture ? captureStream : null;
  const system = inputs?.system ?? null;
  const standby = inputs?.standby ?? null;
  watch.readers.keep([mic, system, standby]);

  const micAlone = mode === 'presencial' || !hasLiveAudioTrack(system);
  const earlier = read();
  // A new stream begins from the latest hearing, or from that of the previous watch if this one
  // has none yet.
  if (system && system !== watch.systemStream) {
    watch.system = beginSystemHearing(now, watch.system ?? watch.known.system);
    watch.systemStream = system;
  }
  if (earlier.micStream !== mic || earlier.systemStream !== system || earlier.micAlone !== micAlone) {
    show({ micStream: mic, systemStream: system, micAlone });
  }
  if (mic && mic !== micStream) takeMic(watch, mic, now);
  return { mic, system, standby };
}

/**
 * Three cases: a change within this watch starts the hearing anew; a first stream from another
 * source than the known one keeps the fresh hearing; a first stream of a microphone heard before
 * is trusted, and no replacement is sought.
 */
function takeMic(watch: MeetingWatch, stream: MediaStream, now: number): void {
  const { known } = watch;
  const microphone = sourceOf(stream);
  if (watch.micStream) {
    endMicSilence(watch.door);
    // The clock begins anew for a microphone that somebody has just chosen.
    if (watch.watchZeros && !watch.mic.wasHeard) watchForZeros(watch);
    // This clears `wasHeard`, so the check above has to read it first.
    watch.mic = changeMic(watch.mic, now);
  } else if (known.microphone && !isSameSource(known.microphone, microphone)) {
    endMicSilence(watch.door);
  } else if (known.wasMicHeard) {
    watch.mic = trustMic(watch.mic);
    stopSearch(watch);
  }
  watch.micStream = stream;
  watch.microphone = microphone;
  void showLabel(stream);
}

async function showLabel(stream: MediaStream): Promise<void> {
  const label = await micLabelOf(stream, 'audio.meeting.micLabel');
  // Finding the name takes time, and another microphone may have come meanwhile; its label must
  // not be overwritten by the late answer.
  if (read().micStream === stream) show(label);
}

/**
 * Voice restarts the timer. Otherwise a warning goes out only when the timer says one is due, and
 * the snooze keeps the next look from repeating it. The app is named only while the meeting has
 * heard nothing at all.
 */
function listenForVoice(watch: MeetingWatch, now: number, hasVoice: boolean): void {
  if (hasVoice) return hearVoice(watch, now);
  const minutes = minutesWithoutVoice(watch.voice, now);
  if (minutes === undefined) return;
  watch.voice = snoozeTimer(watch.voice, now);
  const app = watch.hasHeardAnything ? null : watch.facts.app();
  warnOfNoVoice({ minutes, app, recordingId: watch.facts.recordingId() }, watch.door);
}

export function hearVoice(watch: MeetingWatch, now: number): void {
  watch.hasHeardAnything = true;
  watch.voice = startNoVoiceTimer(now);
  endNoVoiceWarning(watch.door);
}

// What shows

type Shown = Pick<
  MeetingInputHealth,
  | 'micAlert'
  | 'preflight'
  | 'stretches'
  | 'systemAlert'
  | 'othersUnheard'
  | 'systemLostMinutes'
  | 'systemRetry'
  | 'longSilenceMinutes'
>;

const MINUTE_MS = 60_000;
/**
 * Counted from the start of the silence, not of the search. With zeros from second 0, the search
 * starts near second 8 and the alert near second 10, but the warning waits until about second 20
 * if the search goes on.
 */
const SEARCH_MS = 20_000;

function showHealth(watch: MeetingWatch, now: number, system: SystemHearing | undefined): void {
  const { mode, mic, standby, known, door } = watch;
  const earlier = read();
  const silentSince = micSilentSince(mic);
  const systemAlert = system !== undefined && isSystemSilent(system, now);
  const lostSince = system && systemLostSince(system, now);
  // A loss that the standby covers isn't shown as lost. It still rules out "unheard" below, which
  // looks at `lostSince` itself.
  const isLost = lostSince !== undefined && !standby.isSilenceCovered(lostSince);
  const mayMissOthers = mode === 'virtual' && !mic.isMuted && !systemAlert && lostSince === undefined;
  // Minutes are rounded down: a loss of 150,000 ms shows 2, and one of 59 seconds shows 0, while
  // null means no loss. The retry state lasts as long as the loss and then falls back to idle.
  const next: Shown = {
    micAlert: silentSince !== undefined,
    preflight: mic.preflight,
    stretches: [...known.stretches, ...mic.stretches],
    systemAlert,
    othersUnheard: mayMissOthers && system !== undefined && areOthersUnheard(system, now),
    systemLostMinutes: isLost ? Math.floor((now - lostSince) / MINUTE_MS) : null,
    systemRetry: lostSince === undefined ? 'idle' : earlier.systemRetry,
    longSilenceMinutes: longSilenceMinutes(silentSince, now),
  };
  const name = micDisplayName(earlier, translateNow);
  // Another microphone may be here in a moment, and that is told instead. But some take forever to open.
  const isWaiting = watch.isFallingBack && !hasLasted(silentSince, SEARCH_MS, now);
  if (next.micAlert && !isWaiting) warnOfSilentMic(name, now);
  warnOfLongSilence(name, silentSince, now, door);
  followUnheardOthers(isLost ? 'lost' : next.othersUnheard ? 'unheard' : 'heard', door);
  // What stands above runs on each look, changed or not. The two system notices below depend on a
  // change of `systemAlert`, so they follow only when it flips.
  if (!hasChanged(earlier, next)) return;
  // The store gets a new object, so `earlier` still holds the old values for the comparisons
  // below.
  show(next);
  if (systemAlert && !earlier.systemAlert) warnOfSilentSystem(watch.facts.app(), now, watch.retryAnswer());
  if (!systemAlert && earlier.systemAlert) hideSystemWarning();
}

/**
 * The list of stretches is built anew on each look, so comparing the arrays themselves would
 * always find a change. Its length tells of a new stretch, and the end of one shows in `micAlert`.
 */
function hasChanged(earlier: Shown, next: Shown): boolean {
  const { stretches, ...fields } = next;
  const names = Object.keys(fields) as (keyof typeof fields)[];
  return stretches.length !== earlier.stretches.length || names.some((name) => earlier[name] !== next[name]);
}
