/**
 * Opens a microphone inside a session of the host, which keeps the computer's sound services ready for as long as any of its tracks
 * or their copies lives. Where the system has lost all its sound devices, the host may repair that, and the microphone gets a second
 * try.
 */
import { abortError } from '@quenvarlis/api-client';
import { appendErrorLog } from '@/foundation/failures/error-log';
import { logText } from '@/foundation/failures/technical-text';
import { type DesktopBridge, getDesktopBridge } from '@/foundation/host/desktop-bridge';
import { stopTracks } from './input-only-audio';
import { annotateMicError, isRefusedOrAborted } from './microphone-access';

type OpenStream = () => Promise<MediaStream>;

/** `annotate` is false where the caller has another microphone to try. A stream that comes after the abort is stopped. */
export async function withAudioCaptureSession(
  open: OpenStream,
  signal: AbortSignal,
  annotate = true,
): Promise<MediaStream> {
  stopIfAborted(signal);
  const session = await beginSession(signal);
  try {
    stopIfAborted(signal);
    const stream = await openOrRecover(open, session, signal, annotate);
    stopIfAborted(signal, stream);
    whenTracksEnded(stream, session.end);
    return stream;
  } catch (failure) {
    session.end();
    throw failure;
  }
}

async function openOrRecover(open: OpenStream, session: Session, signal: AbortSignal, annotate: boolean) {
  try {
    return await open();
  } catch (failure) {
    stopIfAborted(signal);
    const isWorthwhile = !isRefusedOrAborted(failure) && (await hasNoSoundDevices()) && (await session.recover());
    stopIfAborted(signal);
    if (isWorthwhile) return open();
    throw annotate && !isAbort(failure) ? await annotateMicError(failure) : failure;
  }
}

function stopIfAborted(signal: AbortSignal, stream?: MediaStream): void {
  if (!signal.aborted) return;
  stopTracks(stream);
  throw abortError('Audio capture canceled');
}

function isAbort(failure: unknown): boolean {
  return failure instanceof DOMException && failure.name === 'AbortError';
}

async function hasNoSoundDevices(): Promise<boolean> {
  const devices = await navigator.mediaDevices.enumerateDevices().catch(() => undefined);
  return devices !== undefined && !devices.some(({ kind }) => kind === 'audioinput' || kind === 'audiooutput');
}

interface Session {
  readonly end: () => void;
  /** True when the host repaired its sound service. */
  readonly recover: () => Promise<boolean>;
}

const NO_SESSION: Session = { end: () => undefined, recover: async () => false };

async function beginSession(signal: AbortSignal): Promise<Session> {
  const host = getDesktopBridge()?.audioCapture;
  if (!host?.begin) return NO_SESSION;
  const token = await host.begin();
  const call = async (member: keyof NonNullable<DesktopBridge['audioCapture']>): Promise<unknown> => {
    try {
      return await host[member]?.(token);
    } catch (failure) {
      appendErrorLog('audio.recovery', `The host's audio session failed at "${member}"`, logText(failure));
      return undefined;
    }
  };
  const cancel = () => void call('cancel');
  signal.addEventListener('abort', cancel, { once: true });
  let isOver = false;
  const end = () => {
    if (isOver) return;
    isOver = true;
    signal.removeEventListener('abort', cancel);
    void call('end');
  };
  return { end, recover: async () => (await call('recover')) === true };
}

/** A track that a script stops tells nobody, so the tracks are made to, and copies of them with them. */
function whenTracksEnded(stream: MediaStream, onEnded: () => void): void {
  const live = new Set<MediaStreamTrack>();
  const leave = (track: MediaStreamTrack) => {
    if (live.delete(track) && live.size === 0) onEnded();
  };
  const follow = (track: MediaStreamTrack) => {
    if (track.readyState === 'ended') return;
    live.add(track);
    track.addEventListener('ended', () => leave(track), { once: true });
    const { stop, clone } = track;
    track.stop = () => {
      stop.call(track);
      leave(track);
    };
    track.clone = () => {
      const copy = clone.call(track);
      follow(copy);
      return copy;
    };
  };
  const followAll = (copied: MediaStream) => {
    copied.getTracks().forEach(follow);
    const { clone } = copied;
    copied.clone = () => {
      const copy = clone.call(copied);
      followAll(copy);
      return copy;
    };
  };
  followAll(stream);
  if (live.size === 0) onEnded();
}
