/**
 * The microphone of a live capture, which outlives the device:
 *
 *   none
 *     │ openMicrophoneStream
 *   listening to the shared microphone
 *     │ it is pulled, or the system has another default one
 *   listening to one of its own <──> trying again, until there is one
 *     │ closeMicRelay
 *   none
 *
 * What the capture gets stays the same stream all the while.
 */
import { abortError } from '@quenvarlis/api-client';
import { inputBackoffDelay } from '@/domain/backoff';
import { abortableDelay } from '@/foundation/failures/abort';
import { reportError } from '@/foundation/failures/report-error';
import { translateNow } from '@/recordings/translate';
import { describeAudioInputLabel, stripDeviceRolePrefix } from './audio-input-options';
import { notifyChosenMicFailed } from './chosen-input';
import { followDefaultMicrophone } from './follow-default-microphone';
import { hasLiveAudioTrack, stopTracks } from './input-only-audio';
import type { MicIdentity } from './mic-notice';
import { type MicRelay, createMicRelay } from './mic-relay';
import { openMicrophone } from './open-microphone';
import { type SharedMicLease, acquireSharedMicrophone } from './shared-microphone';

export type RelayEvent =
  | { readonly type: 'lost' }
  | {
      readonly type: 'restored';
      /** The name of the new microphone; may be empty. */
      readonly label: string;
      /** The one that was left because the system's default changed. */
      readonly left?: MicIdentity | null;
    };

type Tell = (event: RelayEvent) => void;

let requests = new AbortController();
/** On the shared microphone, until another one takes its place. */
let lease: SharedMicLease | undefined;
let relay: MicRelay | undefined;

/** Gives the shared microphone itself where the browser can't relay it; that one ends with the device. */
export async function openMicrophoneStream(deviceId: string | null, tell: Tell): Promise<MediaStream> {
  const { signal } = requests;
  const own = await acquireSharedMicrophone(deviceId, false, signal);
  const stopIfCanceled = () => {
    if (!signal.aborted) return;
    own.release();
    throw abortError('Microphone request canceled');
  };
  stopIfCanceled();
  if (deviceId && own.fellBack) void notifyChosenMicFailed(deviceId, true);
  const opened = await createMicRelay(own.stream, (lost) => void recover(lost, tell));
  if (signal.aborted) opened?.close();
  stopIfCanceled();

  endCapture();
  [relay, lease] = [opened ?? undefined, own];
  if (!opened) return own.stream;
  // It may have been pulled while the relay was made.
  if (!hasLiveAudioTrack(own.stream)) void recover(opened, tell);
  followDefault(opened, tell);
  return opened.stream;
}

/** Cancels what is being opened for a live capture. */
export function cancelLiveMicRequests(): void {
  requests.abort();
  requests = new AbortController();
}

export function closeMicRelay(): void {
  cancelLiveMicRequests();
  endCapture();
}

function endCapture(): void {
  const input = relay?.input();
  relay?.close();
  relay = undefined;
  if (lease) releaseLease();
  else stopTracks(input);
}

export function currentMicRelay(): MicRelay | undefined {
  return relay;
}

/** Puts another microphone into a relay and ends the one before. */
export function swapRelayInput(to: MicRelay, stream: MediaStream): void {
  const earlier = to.swap(stream);
  if (lease?.stream === earlier) releaseLease();
  else stopTracks(earlier);
}

function releaseLease(): void {
  lease?.release();
  lease = undefined;
}

// Another microphone in the place of one

/** Goes on until a microphone is heard or the capture ends. */
async function recover(lost: MicRelay, tell: Tell): Promise<void> {
  if (recovering.has(lost)) return;
  recovering.add(lost);
  tell({ type: 'lost' });
  const over = new AbortController();
  const signal = AbortSignal.any([lost.signal, over.signal]);
  const newDeviceWithin = watchDevices(signal);
  let isFirst = true;
  let tries = 1;
  while (!signal.aborted && !hasLiveAudioTrack(lost.input())) {
    try {
      const stream = await openDefault(lost);
      // It may have come back, or the person chose one.
      if (hasLiveAudioTrack(lost.input())) stopTracks(stream);
      else takeOver(lost, stream, tell);
    } catch (failure) {
      if (signal.aborted) break;
      if (isFirst) reportError('audio.meeting.micLost', failure);
      isFirst = false;
      const hasNewDevice = await newDeviceWithin(inputBackoffDelay(tries));
      tries = hasNewDevice ? 1 : tries + 1;
    }
  }
  over.abort();
  recovering.delete(lost);
}

const recovering = new WeakSet<MicRelay>();

/** A device that has just joined may need a moment, and some change once more as they are opened. */
const JOINING_MS = 300;

/** Hears of devices also while nobody waits for them. */
function watchDevices(signal: AbortSignal): (ms: number) => Promise<boolean> {
  let hasChanged = false;
  let wake = (): void => undefined;
  const notice = () => {
    hasChanged = true;
    wake();
  };
  navigator.mediaDevices.addEventListener('devicechange', notice, { signal });
  const wait = (ms: number) => abortableDelay(signal, ms).catch(() => undefined);
  return async (ms) => {
    if (!hasChanged) await Promise.race([wait(ms), new Promise<void>((resolve) => (wake = resolve))]);
    if (!hasChanged) return false;
    await wait(JOINING_MS);
    hasChanged = false;
    return true;
  };
}

function followDefault(followed: MicRelay, tell: Tell): void {
  const { signal, input } = followed;
  const { devicesChanged } = followDefaultMicrophone({
    signal,
    ready: () => true,
    input,
    open: () => openDefault(followed),
    swap(stream) {
      takeOver(followed, stream, tell, trackIdentity(input()));
      return true;
    },
  });
  navigator.mediaDevices.addEventListener('devicechange', devicesChanged, { signal });
}

/** Opens the default microphone. Throws when it has ended by then. */
async function openDefault({ signal }: MicRelay): Promise<MediaStream> {
  const { stream } = await openMicrophone({ device: null, signal });
  if (hasLiveAudioTrack(stream)) return stream;
  stopTracks(stream);
  throw new Error('MIC_ENDED');
}

function takeOver(to: MicRelay, stream: MediaStream, tell: Tell, left?: MicIdentity | null): void {
  swapRelayInput(to, stream);
  tell({ type: 'restored', label: friendlyTrackLabel(stream), ...(left !== undefined && { left }) });
}

export function trackIdentity(stream: MediaStream): MicIdentity | null {
  const [track] = stream.getAudioTracks();
  return track ? { label: stripDeviceRolePrefix(track.label), deviceId: track.getSettings().deviceId ?? '' } : null;
}

export function friendlyTrackLabel(stream: MediaStream): string {
  return describeAudioInputLabel(trackIdentity(stream)?.label ?? '', translateNow);
}
