/**
 * Listens along while a meeting records, four times a second, and warns when something is wrong with the sound:
 *
 *   no watch
 *     │ startMeetingInputHealth <── after a pause or a restart it goes on with what is known of the meeting
 *   watching
 *     │ stopMeetingInputHealth, or a failure
 *   no watch
 *
 * What is heard goes through pure detectors, and the store is written only when something that it shows has changed.
 */
import { reportError } from '@/foundation/failures/report-error';
import { isMicMuted, resetMicMute, setMicMuted } from '@/recordings/audio/meeting/meeting-audio';
import { NOTHING_RECORDED_NOTICE, type NoticeAnswer, dismissMeetingNotices } from '@/recordings/audio/meeting-notices';
import { closeMeetingAlerts } from '@/recordings/capture/meeting-alerts';
import { translateNow } from '@/recordings/translate';
import { IN_A_MEETING, type MeetingDependencies } from './input-health-dependencies';
import { LISTENING, type ListeningDependencies } from './input-signal';
import { closeWarnings, forgetWarnings, setSystemRetryAnswer } from './input-warnings';
import { ANY_SOUND } from './loudness';
import { QUIET_MEETING, installMeetingCapture, useMeetingInputHealthStore } from './meeting-input-store';
import {
  type KnownMeeting,
  type MeetingWatch,
  createMeetingWatch,
  endMeetingWatch,
  hearVoice,
  lookAtMeeting,
  stopSearch,
} from './meeting-watch';
import { type MeetingMode, hearMicText } from './mic-detector';
import { type SwitchInput, checkFallbackRecovered } from './mic-fallback';
import { endMeetingMicHold } from './mic-hold';
import { switchMeetingMic } from './mic-switch';
import { snoozeTimer } from './silence-times';
import { dismissOthers, hearSystemText } from './system-audio-detector';

export interface MeetingHealthOptions {
  readonly mode: MeetingMode;
  /** What is captured. In a room it is the microphone, where nothing stands between. */
  readonly captureStream?: MediaStream | null;
  /** True for a new meeting, false for a restart within one. */
  readonly reset: boolean;
  /** Whether the capture records; while it doesn't, a microphone that can't be used leaves the meeting paused. */
  readonly capturing?: () => boolean;
  /** Begins the capture anew, within the same meeting. */
  readonly restart?: () => Promise<unknown>;
  readonly switchTo?: SwitchInput;
}

const TICK_MS = 250;
const NEW_MEETING: KnownMeeting = { stretches: [] };

const read = useMeetingInputHealthStore.getState;
const show = useMeetingInputHealthStore.setState;

let watch: MeetingWatch | undefined;
let known = NEW_MEETING;

export function startMeetingInputHealth(
  { mode, captureStream, reset, capturing, restart, switchTo = switchMeetingMic }: MeetingHealthOptions,
  dependencies: Partial<MeetingDependencies> = {},
): void {
  const door = { ...IN_A_MEETING, ...dependencies };
  endWatch();
  if (reset) {
    known = NEW_MEETING;
    forgetWarnings();
    resetMicMute();
  }
  installMeetingCapture({ restart, isCapturing: capturing ?? meetingInputHealthActive });
  const { micLabel, micIsDefault, switching } = read();
  show({
    ...QUIET_MEETING,
    ...(!reset && { micLabel, micIsDefault, switching }),
    active: true,
    mode,
    stretches: known.stretches,
    micMuted: !reset && isMicMuted(),
  });
  const own = createMeetingWatch({ mode, captureStream, switchTo, retryAnswer }, door, facts, known);
  watch = own;
  const { signal } = own.over;
  navigator.mediaDevices.addEventListener('devicechange', own.standby.noteDevices, { signal });
  const timer = setInterval(() => look(own), TICK_MS);
  signal.addEventListener('abort', () => clearInterval(timer), { once: true });
  look(own);
  void checkFallbackRecovered(door);
}

function look(own: MeetingWatch): void {
  try {
    lookAtMeeting(own);
  } catch (failure) {
    stopMeetingInputHealth();
    reportError('audio.meeting.inputHealth', failure);
  }
}

function endWatch(): void {
  if (!watch) return;
  known = endMeetingWatch(watch);
  watch = undefined;
  show({ stretches: known.stretches });
}

export function stopMeetingInputHealth(): void {
  const outside = watch?.door ?? IN_A_MEETING;
  endWatch();
  closeWarnings(outside);
  show({
    active: false,
    micStream: null,
    systemStream: null,
    micAlert: false,
    longSilenceMinutes: null,
    systemAlert: false,
    othersUnheard: false,
    systemLostMinutes: null,
    systemRetry: 'idle',
    check: 'idle',
  });
}

function meetingInputHealthActive(): boolean {
  return watch !== undefined;
}

// What the meeting tells of itself

const facts = { recordingId: (): string | null => null, app: (): string | null => null };

/** For the meeting's session: the id of the one that is recorded. */
export function setMeetingRecordingIdProvider(recordingId: () => string | null): void {
  facts.recordingId = recordingId;
}

/** For the meeting's session: the name of the app that its link leads to. */
export function setMeetingAppProvider(app: () => string | null): void {
  facts.app = app;
}

/** Somebody's words have become text: those of the microphone on channel 0, of the computer on 1. */
export function noteSegmentHeard(channel?: number): void {
  if (!watch) return;
  const now = watch.door.now();
  hearVoice(watch, now);
  if (channel === 1) watch.system &&= hearSystemText(watch.system, now);
  else if (channel === 0 || !read().systemStream) watch.mic = hearMicText(watch.mic, now);
}

// What the person asks for

const TEST_MS = 1500;
const TEST_LOOK_MS = 100;

/** Listens for a moment, while the person speaks. */
export async function testMeetingMic({ createReader }: Partial<ListeningDependencies> = {}): Promise<
  'idle' | 'ok' | 'silent'
> {
  const { micStream } = read();
  const reader = micStream && (createReader ?? LISTENING.createReader)(micStream);
  if (!reader) return 'idle';
  show({ check: 'testing' });
  let check: 'ok' | 'silent' = 'silent';
  for (let passed = 0; passed < TEST_MS && check === 'silent'; passed += TEST_LOOK_MS) {
    await new Promise((resolve) => setTimeout(resolve, TEST_LOOK_MS));
    if (reader.read() > ANY_SOUND) check = 'ok';
  }
  reader.close();
  // What another microphone gives isn't known yet.
  show({ check: read().micStream === micStream ? check : 'idle' });
  return check;
}

/** False when it can't be muted: nothing else would be recorded. */
export function setMeetingMicMuted(muted: boolean): boolean {
  if ((muted && read().micAlone) || !setMicMuted(muted)) return false;
  if (muted) {
    if (watch) stopSearch(watch);
  } else {
    closeMeetingAlerts(['systemLostMuted']);
    dismissMeetingNotices([NOTHING_RECORDED_NOTICE]);
  }
  show({ micMuted: muted, check: 'idle', ...(muted && { micAlert: false }) });
  return true;
}

/** For the start and the end of a capture. */
export function resetMeetingMicState(): void {
  resetMicMute();
  endMeetingMicHold();
  show({ micMuted: false });
}

let isRetrying = false;

function retryAnswer(): NoticeAnswer {
  const label = translateNow(isRetrying ? 'meetingSystemLost.retrying' : 'meetingSystemLost.retry');
  return { label, icon: 'refresh', stays: true, run: retrySystemAudio, ...(isRetrying && { busy: true }) };
}

/** Opens the computer's sound anew. */
export async function retrySystemAudio(): Promise<void> {
  const own = watch;
  if (!own || isRetrying) return;
  const tell = (retrying: boolean) => {
    isRetrying = retrying;
    setSystemRetryAnswer(retryAnswer());
  };
  tell(true);
  show({ systemRetry: 'busy' });
  const isDone = await own.standby.retry(own.system?.zerosSince);
  if (watch === own) show({ systemRetry: isDone ? 'done' : 'idle' });
  tell(false);
}

/** The person knows that the others may be missing. They hear of it again once the others were heard. */
export function dismissOthersUnheard(): void {
  if (watch?.system) watch.system = dismissOthers(watch.system);
  show({ othersUnheard: false, systemLostMinutes: null, systemRetry: 'idle' });
}

/** The person wants to go on though nobody speaks. */
export function snoozeNoVoice(): void {
  if (watch) watch.voice = snoozeTimer(watch.voice, watch.door.now());
}
