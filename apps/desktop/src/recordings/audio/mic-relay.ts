/**
 * A stream that stays the same while the microphone behind it changes, so that who records or sends it needn't begin anew when a
 * cable is pulled. It goes through an audio graph of its own, which brings the sound down to one channel.
 */
import { logErrorOnly, reportError } from '@/foundation/failures/report-error';
import {
  connectStream,
  createInputOnlyAudioContext,
  hasLiveAudioTrack,
  resumeContext,
  stopTracks,
} from './input-only-audio';

export interface MicRelay {
  /** What comes out. */
  readonly stream: MediaStream;
  /** Aborted when the relay closes. */
  readonly signal: AbortSignal;
  /** What goes in now. */
  readonly input: () => MediaStream;
  /** Takes another microphone and gives back the one before, which the caller stops. */
  readonly swap: (stream: MediaStream) => MediaStream;
  readonly close: () => void;
}

/** `onLost` is called when the microphone stops by itself. Null where the browser can't make such a stream. */
export async function createMicRelay(first: MediaStream, onLost: (relay: MicRelay) => void): Promise<MicRelay | null> {
  let context: AudioContext;
  try {
    context = createInputOnlyAudioContext();
  } catch {
    return null;
  }
  try {
    return await relayIn(context, first, onLost);
  } catch (failure) {
    context.close().catch(() => undefined);
    logErrorOnly(CONTEXT, failure);
    return null;
  }
}

const CONTEXT = 'audio.micRelay';

async function relayIn(
  context: AudioContext,
  first: MediaStream,
  onLost: (relay: MicRelay) => void,
): Promise<MicRelay> {
  const destination = new MediaStreamAudioDestinationNode(context, { channelCount: 1, channelCountMode: 'explicit' });
  let input = first;
  let source = new MediaStreamAudioSourceNode(context, { mediaStream: first });
  source.connect(destination);
  await resumeContext(context);
  if (context.state !== 'running' || !hasLiveAudioTrack(destination.stream)) throw new Error('MIC_RELAY_INACTIVE');

  const closing = new AbortController();
  const { signal } = closing;
  const noticeLoss = () => {
    if (!signal.aborted && !hasLiveAudioTrack(input)) onLost(relay);
  };
  let listening = new AbortController();
  const listen = () => {
    listening.abort();
    listening = new AbortController();
    for (const track of input.getAudioTracks()) {
      track.addEventListener('ended', noticeLoss, { signal: AbortSignal.any([signal, listening.signal]) });
    }
  };
  const relay: MicRelay = {
    stream: destination.stream,
    signal,
    input: () => input,
    swap(stream) {
      const next = connectStream(context, stream, destination);
      source.disconnect();
      const earlier = input;
      [source, input] = [next, stream];
      listen();
      noticeLoss();
      return earlier;
    },
    close() {
      if (signal.aborted) return;
      closing.abort();
      source.disconnect();
      stopTracks(destination.stream);
      context.close().catch((failure: unknown) => reportError(CONTEXT, failure));
    },
  };
  listen();
  return relay;
}
