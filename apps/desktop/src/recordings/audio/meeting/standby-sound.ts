/**
 * A second stream of the computer's sound beside the one that is recorded, such as one of all outputs. Whoever watches the inputs may
 * open it, listen to it, and let it take over when the first one is silent.
 */
import { isLinuxHost } from '../default-microphone';
import { hasLiveAudioTrack, stopTracks } from '../input-only-audio';
import { isEveryDeviceStream, openEveryDeviceAudio, openScopedSystemAudio } from './display-sound';
import type { MixedCapture, SourceWatcher } from './source-watcher';
import { openSystemAudioStream, verifyLinuxSystemSource } from './system-audio';

/**
 * Why it is opened: the computer's sound is silent, devices have changed meanwhile, it is to stand ready beside a good one, or the
 * person asked for another try.
 */
export type StandbyMode = 'silent' | 'devices' | 'beside' | 'retry';

export interface StandbySound {
  readonly stream: () => MediaStream | null;
  /** True when all that the computer plays is heard now, in the one stream or the other. */
  readonly open: (mode: StandbyMode) => Promise<boolean>;
  /** Takes the place of the one that is recorded. False where it can't, and then it is gone. */
  readonly adopt: () => boolean;
  readonly drop: () => void;
}

export function createStandbySound(
  { signal, sources, tell }: MixedCapture,
  { replace, hold, isBusy }: SourceWatcher,
): StandbySound {
  let standby: MediaStream | undefined;
  let opening: Promise<boolean> | undefined;
  let drops = new AbortController();

  const drop = () => {
    drops.abort();
    drops = new AbortController();
    stopTracks(standby);
    standby = undefined;
  };
  signal.addEventListener('abort', drop, { once: true });

  const isCovered = () => isEveryDeviceStream(sources.system) || isEveryDeviceStream(standby);
  const openFor = (mode: StandbyMode) => {
    if (isCovered()) return openScopedSystemAudio('default-device');
    const isOptional = mode === 'beside' || mode === 'silent';
    return isOptional ? openEveryDeviceAudio() : openScopedSystemAudio('every-device');
  };
  const openAnother = async (mode: StandbyMode) => {
    const dropped = drops.signal;
    const stream = await openFor(mode);
    if (dropped.aborted) stopTracks(stream);
    if (!stream || dropped.aborted) return false;
    stopTracks(standby);
    standby = stream;
    return isEveryDeviceStream(stream);
  };

  /** Checks the one source on Linux, which the host makes anew when the sound has moved. */
  const checkSource = async () => {
    await hold(async () => {
      const { system } = sources;
      const stream = hasLiveAudioTrack(system)
        ? await verifyLinuxSystemSource(system, signal, true)
        : await openSystemAudioStream(signal);
      if (stream !== system && replace('system', stream)) tell(true);
    });
    return hasLiveAudioTrack(sources.system);
  };

  return {
    stream: () => standby ?? null,
    async open(mode) {
      if (signal.aborted) return false;
      if (isLinuxHost()) return mode !== 'beside' && !isBusy() && checkSource();
      if (mode !== 'retry' && isCovered()) return true;
      opening ??= openAnother(mode).finally(() => (opening = undefined));
      return opening;
    },
    adopt() {
      const stream = standby;
      standby = undefined;
      if (!stream || !hasLiveAudioTrack(stream) || !replace('system', stream)) {
        stopTracks(stream);
        return false;
      }
      return true;
    },
    drop,
  };
}
