/**
 * The one microphone that is open, shared by all who listen to it:
 *
 *   closed
 *     │ somebody wants it
 *   opening ── the last one who waited leaves ──> closed
 *     │
 *   open ───── the last one who listened leaves ──> closed
 *
 * Who wants another microphone meanwhile hears "MIC_DEVICE_BUSY". A browser can't take back the question whether it may listen, so
 * what comes after a close is stopped at once.
 */
import { abortError } from '@quenvarlis/api-client';
import { getDesktopBridge } from '@/foundation/host/desktop-bridge';
import { resolveAutomaticInput } from './automatic-microphone';
import { raceCaptureAbort } from './capture-start-failure';
import { notifyChosenMicFailed, rememberChosenMicLabel, reportChosenInputFailure } from './chosen-input';
import { openMicrophone } from './open-microphone';
import { stopTracks } from './input-only-audio';

export interface SharedMicLease {
  readonly stream: MediaStream;
  /** The microphone that was asked for couldn't be had, and this is the default one. */
  readonly fellBack: boolean;
  /** May be called again. */
  readonly release: () => void;
}

interface OpenMicrophone {
  readonly stream: MediaStream;
  /** What was asked for; empty for the default. */
  readonly device: string;
  readonly fellBack: boolean;
}

interface Opening {
  readonly device: string;
  readonly strict: boolean;
  /** Aborted by a close. */
  readonly signal: AbortSignal;
  readonly microphone: Promise<OpenMicrophone>;
}

const STALE_OPENING_WAIT_MS = 3000;

let kept: OpenMicrophone | undefined;
let opening: Opening | undefined;
let openings = new AbortController();

/** Somebody who wants the microphone. */
interface Holder {
  /** What they wait for; unknown for a moment. */
  device?: string;
  /** What they listen to. */
  stream?: MediaStream;
}

const holders = new Set<Holder>();

/** `strict` refuses the default microphone in place of another one. Who aborts needn't release anything. */
export async function acquireSharedMicrophone(
  deviceId: string | null,
  strict = false,
  signal: AbortSignal = new AbortController().signal,
): Promise<SharedMicLease> {
  const holder: Holder = {};
  const release = () => releaseHolder(holder);
  holders.add(holder);
  try {
    const { stream, fellBack } = await raceCaptureAbort(openFor(holder, deviceId, strict, signal), signal);
    if (!isAllLive(stream)) throw new Error('MIC_ENDED');
    holder.stream = stream;
    return { stream, fellBack, release };
  } catch (failure) {
    release();
    throw failure;
  }
}

function releaseHolder(holder: object): void {
  if (!holders.delete(holder)) return;
  const isWanted = [...holders].some(({ stream }) => !stream || stream === kept?.stream);
  if (!isWanted) close();
}

/** Whether anybody uses this microphone, or waits for it to open. */
function isHeld({ stream, device }: OpenMicrophone): boolean {
  return [...holders].some((holder) => (holder.stream ? holder.stream === stream : holder.device === device));
}

function close(): void {
  openings.abort();
  openings = new AbortController();
  stopKept();
}

function stopKept(): void {
  if (!kept) return;
  stopTracks(kept.stream);
  kept = undefined;
  tellHostOfUse(false);
}

async function openFor(
  holder: Holder,
  wanted: string | null,
  strict: boolean,
  signal: AbortSignal,
): Promise<OpenMicrophone> {
  // "default" and no device are the same.
  const device = (wanted !== 'default' && (await resolveAutomaticInput(wanted))) || '';
  holder.device = device;
  for (;;) {
    signal.throwIfAborted();
    if (!opening) break;
    const { microphone, signal: scope } = opening;
    const isSame = opening.device === device && (opening.strict || !strict);
    if (scope.aborted) await forgetStale(opening);
    else if (isSame) return microphone;
    else await microphone;
  }

  if (kept && isAllLive(kept.stream)) {
    if (kept.device === device) {
      if (strict && kept.fellBack) throw new Error('MIC_DEVICE_UNAVAILABLE');
      return kept;
    }
    if (isHeld(kept)) throw new Error('MIC_DEVICE_BUSY');
  }
  // It has died, or nobody listens to it any more.
  stopKept();

  const scope = openings.signal;
  const microphone = open(device, strict, scope);
  const own: Opening = { device, strict, signal: scope, microphone };
  opening = own;
  const forget = () => {
    opening = opening === own ? undefined : opening;
  };
  microphone.then(forget, forget);
  return microphone;
}

/** An opening that was given up may still have the device, or the system's question on the screen. */
async function forgetStale(stale: Opening): Promise<void> {
  const settled = stale.microphone.then(
    () => undefined,
    () => undefined,
  );
  await Promise.race([settled, new Promise((resolve) => setTimeout(resolve, STALE_OPENING_WAIT_MS))]);
  if (opening === stale) opening = undefined;
}

async function open(device: string, strict: boolean, scope: AbortSignal): Promise<OpenMicrophone> {
  const { stream, failure } = await openMicrophone({ device: device || null, strict, signal: scope });
  if (scope.aborted) {
    stopTracks(stream);
    throw abortError('Microphone request canceled');
  }
  const fellBack = device !== '' && failure !== undefined;
  kept = { stream, device, fellBack };
  tellHostOfUse(true);
  if (fellBack) {
    reportChosenInputFailure(failure);
    void notifyChosenMicFailed(device);
  } else {
    rememberChosenMicLabel(device, stream);
  }
  return kept;
}

function isAllLive(stream: MediaStream): boolean {
  return stream.active && stream.getTracks().every(({ readyState }) => readyState === 'live');
}

export function tellHostOfUse(isInUse: boolean): void {
  // Only Linux routes sound by it, and does without.
  const tell = async () => getDesktopBridge()?.linuxAudio?.routeMic?.(isInUse);
  tell().catch(() => undefined);
}
