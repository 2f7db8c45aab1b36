/**
 * Both sides of a call in one stream: the person on the first channel, the others on the second. The stream stays the same while
 * what goes in changes, and a side that is gone is silent.
 */
import { reportError } from '@/foundation/failures/report-error';
import { translateNow } from '@/recordings/translate';
import {
  connectStream,
  createInputOnlyAudioContext,
  hasLiveAudioTrack,
  resumeContext,
  stopTracks,
} from '../input-only-audio';

/** In the order of their channels. */
const SIDES = ['mic', 'system'] as const;
export type Side = (typeof SIDES)[number];

export interface SourceMix {
  readonly stream: MediaStream;
  /** The new sound is there before the old one goes. Throws where the stream has no sound, and has stopped it then. */
  readonly connect: (side: Side, stream: MediaStream) => void;
  readonly close: () => Promise<void>;
}

export async function mixSources(sources: Readonly<Record<Side, MediaStream>>): Promise<SourceMix> {
  const context = createContext();
  const close = () => context.close().catch((failure: unknown) => reportError('audio.meeting.close', failure));
  try {
    const destination = new MediaStreamAudioDestinationNode(context);
    // Each input is brought down to one channel.
    const merger = new ChannelMergerNode(context, { numberOfInputs: SIDES.length });
    merger.connect(destination);
    const connected: Partial<Record<Side, AudioNode>> = {};
    const connect = (side: Side, stream: MediaStream) => {
      const next = connectStream(context, stream, merger, SIDES.indexOf(side));
      connected[side]?.disconnect();
      connected[side] = next;
    };
    for (const side of SIDES) connect(side, sources[side]);
    await resumeContext(context).catch((failure: unknown) => reportError('audio.meeting.mix', failure));
    if (context.state !== 'running') throw new Error(translateNow('audio.meeting.mixSuspended'));
    if (!hasLiveAudioTrack(destination.stream)) throw new Error(translateNow('audio.meeting.mixInactive'));
    return {
      stream: destination.stream,
      connect,
      close() {
        stopTracks(destination.stream);
        return close();
      },
    };
  } catch (failure) {
    await close();
    throw failure;
  }
}

function createContext(): AudioContext {
  try {
    return createInputOnlyAudioContext();
  } catch (cause) {
    const detail = cause instanceof Error ? cause.message : String(cause);
    throw new Error(translateNow('audio.meeting.mixUnavailable', { detail }), { cause });
  }
}
