/** Audio graphs that only listen. An ordinary one wakes the loudspeaker, too, and takes a headset out of its good sound. */
import { abortableDelay } from '@/foundation/failures/abort';
import { plainText } from '@/foundation/failures/technical-text';
import { getDesktopBridge } from '@/foundation/host/desktop-bridge';

/** Newer than the types of TypeScript 7.1. */
interface SinkOptions extends AudioContextOptions {
  readonly sinkId: { readonly type: 'none' };
}

/** Throws "AUDIO_INPUT_ONLY_UNAVAILABLE" where a browser can't leave the loudspeaker out. */
export function createInputOnlyAudioContext(options: AudioContextOptions = {}): AudioContext {
  if (typeof AudioContext === 'undefined' || !('setSinkId' in AudioContext.prototype)) throw unavailable();
  const silent: SinkOptions = { ...options, sinkId: { type: 'none' } };
  const context = new AudioContext(silent);
  const { sinkId } = context as { readonly sinkId?: string | { readonly type?: string } };
  if (typeof sinkId === 'object' && sinkId.type === 'none') return context;
  context.close().catch((failure: unknown) => tellOfAudio('Input-only audio cleanup failed', failure));
  throw unavailable();
}

function unavailable(): Error {
  return new Error('AUDIO_INPUT_ONLY_UNAVAILABLE');
}

const RESUME_MS = 1000;

/** Without a key or a click on the page, as after a shortcut of the whole system, a browser may never resume, so look at the state. */
export async function resumeContext(context: AudioContext): Promise<void> {
  if (context.state === 'suspended') await Promise.race([context.resume(), abortableDelay(undefined, RESUME_MS)]);
}

/** Lets a stream sound in a graph. One that can't is stopped, and the failure thrown. */
export function connectStream(
  context: AudioContext,
  mediaStream: MediaStream,
  destination: AudioNode,
  input = 0,
): MediaStreamAudioSourceNode {
  try {
    const source = new MediaStreamAudioSourceNode(context, { mediaStream });
    source.connect(destination, 0, input);
    return source;
  } catch (failure) {
    stopTracks(mediaStream);
    throw failure;
  }
}

/** A warning for the host's diagnostics. */
export function tellOfAudio(message: string, failure?: unknown): void {
  const detail = failure === undefined ? undefined : plainText(failure);
  // Diagnostics that can't be told are no failure of their own.
  const tell = async () => getDesktopBridge()?.pushDiag?.({ message, detail, context: 'audio', tone: 'warning' });
  tell().catch(() => undefined);
}

export function hasLiveAudioTrack(stream: MediaStream | null | undefined): boolean {
  return !!stream?.getAudioTracks().some(({ readyState }) => readyState === 'live');
}

export function stopTracks(stream: MediaStream | null | undefined): void {
  for (const track of stream?.getTracks() ?? []) track.stop();
}
