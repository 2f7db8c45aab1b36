/**
 * What the computer plays, as one stream for all who record it:
 *
 *   nothing
 *     │ openSystemAudioStream
 *   opening ── resetCaptureAbort, stopSystemAudio ──> nothing
 *     │
 *   open ── it ended by itself, stopSystemAudio ──> nothing
 *
 * On Linux the host makes an input for it, which it holds until the stream is stopped.
 */
import { abortError } from '@quenvarlis/api-client';
import { translateNow } from '@/recordings/translate';
import { raceCaptureAbort } from '../capture-start-failure';
import { withAudioCaptureSession } from '../capture-session';
import { isLinuxHost } from '../default-microphone';
import { hasLiveAudioTrack, stopTracks } from '../input-only-audio';
import { openScopedSystemAudio } from './display-sound';
import {
  askForVirtualSource,
  currentVirtualSource,
  keepVirtualSource,
  openLinuxVirtualSource,
  releaseVirtualSource,
  retireOpenDevice,
} from './linux-system-audio';

interface Opening {
  /** Aborted when it was given up. */
  readonly signal: AbortSignal;
  readonly stream: Promise<MediaStream>;
  /** Never fails. By then the host holds nothing for an opening that was given up. */
  readonly settled: Promise<void>;
}

let kept: MediaStream | undefined;
let opening: Opening | undefined;
let openings = new AbortController();

/** Everybody gets the same stream for as long as it sounds. `signal` ends the wait of this caller alone. */
export async function openSystemAudioStream(signal: AbortSignal): Promise<MediaStream> {
  signal.throwIfAborted();
  if (kept && !hasLiveAudioTrack(kept)) await stopSystemAudio();
  while (opening?.signal.aborted) await opening.settled;
  signal.throwIfAborted();
  if (kept) return kept;
  opening ??= open(openings.signal);
  return raceCaptureAbort(opening.stream, signal);
}

/** Gives up what is being opened. */
export function resetCaptureAbort(): void {
  openings.abort(abortError('The computer’s sound was given up'));
  openings = new AbortController();
}

export async function stopSystemAudio(): Promise<void> {
  resetCaptureAbort();
  stopTracks(kept);
  kept = undefined;
  // Without a wait where none is needed, so that who opens next comes after this.
  if (opening) await opening.settled;
  await releaseVirtualSource();
}

/** Another stream of the same sound takes the place of the one before, which is stopped. */
export function keepSystemAudio(stream: MediaStream): void {
  if (kept !== stream) stopTracks(kept);
  kept = stream;
}

function open(signal: AbortSignal): Opening {
  const stream = openAndKeep(signal);
  const forget = () => {
    if (opening === own) opening = undefined;
  };
  const own: Opening = { signal, stream, settled: stream.then(forget, forget) };
  return own;
}

async function openAndKeep(signal: AbortSignal): Promise<MediaStream> {
  try {
    const stream = await (isLinuxHost()
      ? withAudioCaptureSession(() => openLinuxVirtualSource(signal), signal)
      : raceCaptureAbort(openScopedSystemAudio(), signal, stopTracks));
    if (signal.aborted) stopTracks(stream);
    signal.throwIfAborted();
    kept = stream;
    return stream;
  } catch (failure) {
    if (signal.aborted) await releaseVirtualSource();
    signal.throwIfAborted();
    throw failure;
  }
}

/**
 * The host may have made the source anew since the stream was opened, as when the sound has moved to the headset: then the old one
 * is silent, and this opens the new one. `keep` leaves the source alone for as long as the sound hasn't moved.
 */
export async function verifyLinuxSystemSource(
  stream: MediaStream,
  signal: AbortSignal,
  keep = false,
): Promise<MediaStream> {
  const before = currentVirtualSource()?.sourceName;
  if (!isLinuxHost() || !before) return stream;
  const asked = await raceCaptureAbort(askForVirtualSource(keep), signal);
  if (!asked?.ok) throw new Error(asked?.error || translateNow('audioNotice.systemCheckFailed'));
  keepVirtualSource(asked);
  if (asked.sourceName === before && hasLiveAudioTrack(stream)) return stream;
  stopTracks(stream);
  retireOpenDevice();
  if (kept === stream) kept = undefined;
  return openSystemAudioStream(signal);
}
