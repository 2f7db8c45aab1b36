/**
 * The computer's sound on Linux: the host makes an input of it, and the page finds that among the microphones by its name. Names may
 * be there twice, and an input that is gone may be listed for a while, so an input that was opened wrongly or given back is never
 * taken again.
 */
import { fieldsOf, nonEmptyTextOr, textOrNull } from '@/domain/unknown-value';
import { abortableDelay } from '@/foundation/failures/abort';
import { getDesktopBridge } from '@/foundation/host/desktop-bridge';
import { translateNow } from '@/recordings/translate';
import { raceCaptureAbort } from '../capture-start-failure';
import { hasLiveAudioTrack, stopTracks } from '../input-only-audio';
import { AS_PLAYED } from './display-sound';

interface VirtualSource {
  readonly ok: boolean;
  readonly error: string;
  /** The name of the input. */
  readonly label: string;
  /** Changes with the output that is recorded. */
  readonly sourceName: string;
  readonly captureReason: string;
}

/** What the host holds for the page. */
let source: VirtualSource | undefined;
let isHeld = false;
let openDevice: string | undefined;

const MAX_RETIRED = 64;
const retired = new Set<string>();
/** Inputs that bear the source's name wrongly. */
const excluded = new Set<string>();

export function currentVirtualSource(): VirtualSource | undefined {
  return source;
}

/** For the start of a meeting and its end: the inputs may be others by now. */
export function forgetAmbiguousSources(): void {
  excluded.clear();
}

/** `keep` stays with the source unless the sound has moved to another output. */
export async function askForVirtualSource(keep = false): Promise<VirtualSource | undefined> {
  const ensure = getDesktopBridge()?.linuxAudio?.ensureSource;
  if (!ensure) return undefined;
  isHeld = true;
  const answer = fieldsOf(await (keep ? ensure({ keepUnlessPlaybackMoved: true }) : ensure()));
  return {
    ok: answer['ok'] === true,
    error: nonEmptyTextOr(answer['error'], ''),
    label: textOrNull(answer['label']) ?? '',
    sourceName: textOrNull(answer['sourceName']) ?? '',
    captureReason: textOrNull(answer['captureReason']) ?? '',
  };
}

export function keepVirtualSource(asked: VirtualSource): void {
  source = asked;
}

export async function releaseVirtualSource(): Promise<void> {
  retireOpenDevice();
  source = undefined;
  if (!isHeld) return;
  isHeld = false;
  // What the host can't give back it gives up with the window.
  await Promise.resolve(getDesktopBridge()?.linuxAudio?.releaseSource?.()).catch(() => undefined);
}

export function retireOpenDevice(): void {
  if (openDevice === undefined) return;
  retired.add(openDevice);
  openDevice = undefined;
  const [oldest] = retired;
  if (retired.size > MAX_RETIRED && oldest !== undefined) retired.delete(oldest);
}

/** Opens the computer's sound on Linux. After a failure or an abort the host holds no source any more. */
export async function openLinuxVirtualSource(signal: AbortSignal): Promise<MediaStream> {
  try {
    signal.throwIfAborted();
    const { label, device } = (await findSource(signal)) ?? (await findSourceAgain(signal));
    return await openVirtualSourceTrack(device, label, signal);
  } catch (failure) {
    await releaseVirtualSource();
    signal.throwIfAborted();
    if (failure instanceof SourceError) throw failure;
    const { name, message } = fieldsOf(failure);
    const detail = name || message ? `${String(name)}: ${String(message)}` : String(failure);
    throw new Error(translateNow('audioNotice.linuxOpenFailed', { detail }), { cause: failure });
  }
}

/** Says for people what is wrong with the source itself. */
class SourceError extends Error {}

interface FoundSource {
  readonly label: string;
  readonly device: MediaDeviceInfo;
}

async function findSource(signal: AbortSignal): Promise<FoundSource | undefined> {
  const asked = await askForVirtualSource();
  signal.throwIfAborted();
  if (!asked?.ok) {
    const detail = asked ? asked.error || 'unknown' : 'linux-audio bridge unavailable';
    throw new SourceError(translateNow('audioNotice.linuxSystemUnavailable', { detail }));
  }
  source = asked;
  const { label } = asked;
  const device = await findInputByLabel(label, signal);
  return device && { label, device };
}

/** The host makes the source anew, under another id. */
async function findSourceAgain(signal: AbortSignal): Promise<FoundSource> {
  await releaseVirtualSource();
  signal.throwIfAborted();
  const found = await findSource(signal);
  if (!found) throw new SourceError(translateNow('audioNotice.linuxSourceUnidentified'));
  return found;
}

const LOOKS = 3;
const LOOK_AGAIN_MS = 300;

/** The only input of this name. Where several bear it, none is taken, now or later. */
async function findInputByLabel(label: string, signal: AbortSignal): Promise<MediaDeviceInfo | undefined> {
  let failure: unknown;
  let hasLooked = false;
  for (let look = 1; look <= LOOKS; look += 1) {
    try {
      const devices = await raceCaptureAbort(navigator.mediaDevices.enumerateDevices(), signal);
      hasLooked = true;
      // Before the page may listen, no input has a name.
      const alike = devices.filter((device) => label !== '' && device.label === label && mayBeSource(device));
      if (alike.length === 1) return alike[0];
      for (const { deviceId } of alike) excluded.add(deviceId);
      if (alike.length > 1) return undefined;
    } catch (problem) {
      signal.throwIfAborted();
      failure = problem;
    }
    if (look < LOOKS) await abortableDelay(signal, LOOK_AGAIN_MS);
  }
  if (!hasLooked) throw failure;
  return undefined;
}

function mayBeSource({ kind, deviceId }: MediaDeviceInfo): boolean {
  return kind === 'audioinput' && deviceId !== 'default' && !excluded.has(deviceId) && !retired.has(deviceId);
}

const OPEN_TRIES = 2;
const IS_GONE = new Set<unknown>(['NotFoundError', 'OverconstrainedError']);

async function openVirtualSourceTrack(
  first: MediaDeviceInfo,
  label: string,
  signal: AbortSignal,
): Promise<MediaStream> {
  let device: MediaDeviceInfo | undefined = first;
  let failure: unknown;
  for (let tries = 0; device && tries < OPEN_TRIES; tries += 1) {
    const { deviceId }: MediaDeviceInfo = device;
    try {
      const stream = await raceCaptureAbort(askForSound(deviceId), signal, stopTracks);
      if (!hasLiveAudioTrack(stream)) throw new Error('the virtual source returned no live audio track');
      if (stream.getAudioTracks()[0]?.label === label) {
        openDevice = deviceId;
        return stream;
      }
      stopTracks(stream);
      failure = new Error('la pista abierta no pertenece a la fuente virtual');
    } catch (problem) {
      if (!IS_GONE.has(fieldsOf(problem)['name'])) throw problem;
      failure = problem;
    }
    excluded.add(deviceId);
    device = await findInputByLabel(label, signal);
  }
  throw failure;
}

function askForSound(deviceId: string): Promise<MediaStream> {
  return navigator.mediaDevices.getUserMedia({ audio: { deviceId: { exact: deviceId }, ...AS_PLAYED } });
}
