/**
 * The computer's sound where the system shares a screen with it. The host answers such a request without asking the person, either
 * with what all outputs play or with the default one alone, and is told before each request which of the two is wanted.
 */
import { fieldsOf } from '@/domain/unknown-value';
import { logErrorOnly } from '@/foundation/failures/report-error';
import { getDesktopBridge } from '@/foundation/host/desktop-bridge';
import { translateNow } from '@/recordings/translate';
import { hasLiveAudioTrack, stopTracks } from '../input-only-audio';

export type SystemAudioScope = 'every-device' | 'default-device';

/** What Chromium does to clean a voice would take music and quiet voices out. */
export const AS_PLAYED = { echoCancellation: false, noiseSuppression: false, autoGainControl: false };

type Reason = 'permission' | 'failed' | 'missing' | 'ended';

/** Its message is for people. */
export class SystemAudioCaptureError extends Error {
  constructor(
    readonly reason: Reason,
    cause?: unknown,
  ) {
    super(translateNow(`audio.system.${reason}`), { cause });
    this.name = `SystemAudioCaptureError.${reason}`;
  }
}

const scopes = new WeakMap<MediaStream, SystemAudioScope>();
let preferred: SystemAudioScope = 'default-device';
let isEveryDeviceRefused = false;

export function preferSystemAudioScope(scope: SystemAudioScope): void {
  preferred = scope;
}

/** For the start of a meeting: a host that refused may agree now. */
export function allowEveryDevice(): void {
  isEveryDeviceRefused = false;
}

export function isEveryDeviceStream(stream: MediaStream | null | undefined): boolean {
  return !!stream && hasLiveAudioTrack(stream) && scopes.get(stream) === 'every-device';
}

export async function openScopedSystemAudio(scope: SystemAudioScope = preferred): Promise<MediaStream> {
  const every = scope === 'every-device' ? await openEveryDeviceAudio() : null;
  return every ?? captureDisplayAudio(await resolveSystemAudioScope('default-device'));
}

/** Null where the host can't, which it is then not asked again until the next meeting. */
export async function openEveryDeviceAudio(): Promise<MediaStream | null> {
  if (isEveryDeviceRefused || (await resolveSystemAudioScope('every-device')) !== 'every-device') return null;
  try {
    return await captureDisplayAudio('every-device');
  } catch (failure) {
    isEveryDeviceRefused = true;
    preferred = 'default-device';
    logErrorOnly('audio.system.everyDevice', failure);
    return null;
  }
}

/** Tells the host what the next request is for, and gives what it will answer with. */
async function resolveSystemAudioScope(wanted: SystemAudioScope): Promise<SystemAudioScope> {
  const isEvery = wanted === 'every-device' && !isEveryDeviceRefused;
  let isAgreed = false;
  try {
    isAgreed = (await getDesktopBridge()?.chooseSystemAudioScope?.(isEvery)) === true;
  } catch (failure) {
    logErrorOnly('audio.system.scope', failure);
  }
  if (isEvery && !isAgreed) isEveryDeviceRefused = true;
  return isEvery && isAgreed ? 'every-device' : 'default-device';
}

const REFUSED = new Set<unknown>(['NotAllowedError', 'SecurityError']);

async function captureDisplayAudio(scope: SystemAudioScope): Promise<MediaStream> {
  let shared: MediaStream;
  try {
    shared = await navigator.mediaDevices.getDisplayMedia({ audio: AS_PLAYED, video: true });
  } catch (failure) {
    throw new SystemAudioCaptureError(REFUSED.has(fieldsOf(failure)['name']) ? 'permission' : 'failed', failure);
  }
  for (const track of shared.getVideoTracks()) track.stop();
  const tracks = shared.getAudioTracks();
  if (!hasLiveAudioTrack(shared)) {
    stopTracks(shared);
    throw new SystemAudioCaptureError(tracks.length > 0 ? 'ended' : 'missing');
  }
  const stream = new MediaStream(tracks);
  scopes.set(stream, SCOPES_OF_DEVICES.get(tracks[0]?.getSettings().deviceId) ?? scope);
  return stream;
}

const SCOPES_OF_DEVICES: ReadonlyMap<string | undefined, SystemAudioScope> = new Map([
  ['loopbackAllDevices', 'every-device'],
  ['loopback', 'default-device'],
]);
