/**
 * The sound of a call, the person on the first channel and the others on the second:
 *
 *   nothing
 *     │ openMeetingCapture
 *   opening ── closeMeetingCapture ──> closing, and the start fails with "Meeting capture stopped"
 *     │
 *   both sides in one stream that stays the same, or the microphone alone
 *     │ closeMeetingCapture
 *   closing, for which the next start waits
 *     │
 *   nothing
 *
 * All that belongs to one capture stands in its record and hangs on its signal, so what comes late finds nothing to disturb.
 */
import { abortError } from '@quenvarlis/api-client';
import { reportError } from '@/foundation/failures/report-error';
import { getDesktopBridge } from '@/foundation/host/desktop-bridge';
import { translateNow } from '@/recordings/translate';
import { resolveAutomaticInput } from '../automatic-microphone';
import { raceCaptureAbort } from '../capture-start-failure';
import { hasLiveAudioTrack, stopTracks } from '../input-only-audio';
import { currentMicRelay, swapRelayInput } from '../live-microphone';
import {
  MIC_FOLLOWED_NOTICE,
  clearMeetingNotices,
  dismissMeetingNotices,
  takeSystemAudioRetryFlag,
} from '../meeting-notices';
import { tellHostOfUse } from '../shared-microphone';
import { COMPUTER_AUDIO_NOTICE, showComputerAudioNotice } from './computer-audio-notice';
import { allowEveryDevice, isEveryDeviceStream, preferSystemAudioScope } from './display-sound';
import { forgetAmbiguousSources } from './linux-system-audio';
import { finishHeadset, openMeetingMicrophone } from './meeting-microphone';
import { applyMute, isMicMuted, muteMicrophones } from './mic-mute';
import { openSources } from './open-sources';
import { mixSources } from './source-mix';
import { type MixedCapture, type SourceWatcher, watchSources } from './source-watcher';
import { type StandbyMode, type StandbySound, createStandbySound } from './standby-sound';
import { resetCaptureAbort, stopSystemAudio } from './system-audio';

export { isMicMuted };

/** Which side is heard. */
export interface SourceStatus {
  readonly mic: boolean;
  readonly system: boolean;
}

type OnStatus = (status: SourceStatus) => void;

interface MeetingCapture {
  /** Ends all that it waits for and watches. What sounds goes on until the close. */
  readonly ending: AbortController;
  readonly onStatus: OnStatus;
  /** What comes out. */
  readonly output: Promise<MediaStream>;
  /** The same, once it is open. */
  stream?: MediaStream;
  /** As it was told last. */
  status: SourceStatus;
  /** The first one. */
  microphone?: MediaStream;
  /** Missing where the microphone does alone. */
  both?: BothSides;
}

interface BothSides {
  readonly mixed: MixedCapture;
  readonly watcher: SourceWatcher;
  readonly standby: StandbySound;
}

const STOPPED = 'Meeting capture stopped';
const NOTHING: SourceStatus = { mic: false, system: false };

let capture: MeetingCapture | undefined;
let closing = Promise.resolve();

/**
 * Opens the sound of a meeting, or gives that of a capture that opens or runs already. `onStatus` hears of every change
 * after the start.
 */
export function openMeetingCapture(device: string | null, onStatus: OnStatus): Promise<MediaStream> {
  const isOfUse = !capture?.ending.signal.aborted && (!capture?.stream || hasLiveAudioTrack(capture.stream));
  if (capture && isOfUse) return capture.output;
  void closeMeetingCapture();
  const ending = new AbortController();
  const before = closing;
  const output = Promise.resolve().then(() => start(own, device, before));
  const own: MeetingCapture = { ending, onStatus, output, status: NOTHING };
  capture = own;
  return output;
}

async function start(own: MeetingCapture, device: string | null, earlier: Promise<void>): Promise<MediaStream> {
  const { signal } = own.ending;
  try {
    await raceCaptureAbort(earlier, signal);
    own.stream = await open(own, device === 'default' ? null : device);
    return own.stream;
  } catch (failure) {
    const reason: unknown = signal.aborted ? signal.reason : failure;
    if (!signal.aborted) reportError('audio.meeting.start', failure);
    if (capture === own) void closeMeetingCapture();
    throw reason;
  }
}

async function open(own: MeetingCapture, device: string | null): Promise<MediaStream> {
  const { signal } = own.ending;
  forgetAmbiguousSources();
  allowEveryDevice();
  tellHostOfUse(true);
  const chosen = await raceCaptureAbort(resolveAutomaticInput(device), signal);
  const { mic, wanted, system } = await openSources(chosen, signal);
  own.microphone = mic;
  signal.throwIfAborted();
  applyMute(mic);
  dismissMeetingNotices([MIC_FOLLOWED_NOTICE]);
  if (!system.stream) {
    own.status = { mic: true, system: false };
    watchLoneMicrophone(own, mic);
    showComputerAudioNotice(system.failure);
    return mic;
  }
  takeSystemAudioRetryFlag();
  clearMeetingNotices([COMPUTER_AUDIO_NOTICE]);
  const sources = { mic, system: system.stream };
  const mix = await raceCaptureAbort(mixSources(sources), signal, (late) => void late.close());
  own.status = { mic: true, system: true };
  const mixed: MixedCapture = { signal, mix, sources, wanted, tell: (always) => tell(own, sources, always) };
  const watcher = watchSources(mixed, () => standby.adopt());
  const standby = createStandbySound(mixed, watcher);
  own.both = { mixed, watcher, standby };
  signal.throwIfAborted();
  watchHostSource(signal);
  // One may have ended while they were mixed.
  watcher.recover();
  return mix.stream;
}

function tell(own: MeetingCapture, sources: MixedCapture['sources'], always: boolean): void {
  const { status } = own;
  const [mic, system] = [hasLiveAudioTrack(sources.mic), hasLiveAudioTrack(sources.system)];
  if (!always && status.mic === mic && status.system === system) return;
  own.status = { mic, system };
  own.onStatus({ mic, system });
}

/**
 * Ends the capture when a microphone that records alone ends. The recorder has its stream, so only the next start can
 * open another one.
 */
function watchLoneMicrophone(own: MeetingCapture, microphone: MediaStream): void {
  const { signal } = own.ending;
  const noticeEnd = () => {
    if (signal.aborted || hasLiveAudioTrack(microphone)) return;
    own.ending.abort(abortError(STOPPED));
    own.status = NOTHING;
    own.onStatus(own.status);
  };
  for (const track of microphone.getAudioTracks()) track.addEventListener('ended', noticeEnd, { signal });
}

/** Shows a notice on Linux while nothing plays into the host's source any more. The source itself stays open. */
function watchHostSource(signal: AbortSignal): void {
  const stop = getDesktopBridge()?.linuxAudio?.onSystemSourceLost?.((isLost) => {
    if (isLost === true) showComputerAudioNotice(translateNow('meetingNotice.computerAudioLost'));
    else clearMeetingNotices([COMPUTER_AUDIO_NOTICE]);
  });
  if (stop) signal.addEventListener('abort', stop, { once: true });
}

/** Ends what the capture still waits for. What it records goes on until it is closed. */
export function cancelMeetingCaptureWaits(): void {
  capture?.ending.abort(abortError(STOPPED));
  resetCaptureAbort();
}

/** Settles when nothing is open any more. */
export function closeMeetingCapture(): Promise<void> {
  if (!capture) return closing;
  cancelMeetingCaptureWaits();
  closing = end(capture, closing);
  capture = undefined;
  return closing;
}

async function end(own: MeetingCapture, earlier: Promise<void>): Promise<void> {
  await own.output.catch(() => undefined);
  const { microphone, both } = own;
  stopTracks(microphone);
  stopTracks(both?.mixed.sources.mic);
  await Promise.all([both?.mixed.mix.close(), stopSystemAudio()]);
  tellHostOfUse(false);
  await finishHeadset();
  forgetAmbiguousSources();
  await earlier;
}

// What runs

export function isMeetingCaptureRunning(): boolean {
  return currentMicRelay() !== undefined || capture?.both !== undefined;
}

export function meetingChannelCount(): 1 | 2 {
  return capture?.both ? 2 : 1;
}

export function meetingSourceStatus(): SourceStatus {
  return { ...(capture?.status ?? NOTHING) };
}

export interface CaptureStreams {
  readonly mic: MediaStream;
  /** What the computer plays, as it is recorded. */
  readonly system: MediaStream | null;
  /** Another one of it, which is ready to take over. */
  readonly standby: MediaStream | null;
}

/** The streams that are recorded now, in a call or in a room. */
export function currentCaptureStreams(): CaptureStreams | null {
  const relay = currentMicRelay();
  const alone = relay?.input() ?? capture?.microphone;
  if (relay || !capture?.both) return alone ? { mic: alone, system: null, standby: null } : null;
  const { mixed, standby } = capture.both;
  return { ...mixed.sources, standby: standby.stream() };
}

/** Changes the microphone while it is recorded. Gives the new one, and leaves it to the caller to tell of a failure. */
export async function chooseMeetingMicrophone(device: string | null, wanted?: AbortSignal): Promise<MediaStream> {
  const chosen = device === 'default' ? null : device;
  const relay = currentMicRelay();
  const both = capture?.both;
  const capturing = relay?.signal ?? both?.mixed.signal;
  if (!capturing || capturing.aborted) throw swapUnavailable();
  const signal = wanted ? AbortSignal.any([capturing, wanted]) : capturing;
  const { stream, fellBack } = await openMeetingMicrophone(chosen, signal, true).catch((failure: unknown) => {
    throw signal.aborted ? swapUnavailable() : failure;
  });
  if (relay) swapRelayInput(relay, stream);
  else if (!both?.watcher.replace('mic', stream)) throw swapUnavailable();
  if (both && !relay) {
    both.mixed.wanted = { device: fellBack ? null : chosen };
    both.mixed.tell(false);
  }
  dismissMeetingNotices([MIC_FOLLOWED_NOTICE]);
  if (!fellBack) clearMeetingNotices(['chosenMic']);
  return stream;
}

const swapUnavailable = () => new Error('MEETING_MIC_SWAP_UNAVAILABLE');

/** Mutes the microphone, which is only possible while the others are recorded. False if it wasn't. */
export function setMicMuted(muted: boolean): boolean {
  // A microphone that was muted before the others were lost can always be heard again.
  if (muted && !capture?.both) return false;
  muteMicrophones(muted);
  applyMute(capture?.both?.mixed.sources.mic ?? capture?.microphone);
  return true;
}

/** For the start of a meeting, which remembers nothing of the one before. */
export function resetMicMute(): void {
  muteMicrophones(false);
  applyMute(capture?.both?.mixed.sources.mic ?? capture?.microphone);
  preferSystemAudioScope('default-device');
}

// The computer's sound, a second time

export async function openStandbySystemStream(mode: StandbyMode = 'silent'): Promise<boolean> {
  return (await capture?.both?.standby.open(mode)) ?? false;
}

export function adoptStandbySystemStream(): boolean {
  const both = capture?.both;
  if (!both?.standby.adopt()) return false;
  // What opens later of this meeting hears all outputs from the start.
  if (isEveryDeviceStream(both.mixed.sources.system)) preferSystemAudioScope('every-device');
  both.mixed.tell(true);
  return true;
}

export function dropStandbySystemStream(): void {
  capture?.both?.standby.drop();
}
