/**
 * Keeps both sides of a call heard:
 *
 *   both are heard
 *     │ one ends, or both
 *   looking for others in their place, twice
 *     │ the capture tells what is heard now
 *   both are heard, or one is missing ── devices change, or a while has passed ──> looking again
 *
 * A new default microphone is followed.
 */
import { abortableDelay } from '@/foundation/failures/abort';
import { logErrorOnly, reportError } from '@/foundation/failures/report-error';
import { translateNow } from '@/recordings/translate';
import { automaticRecord } from '../automatic-microphone';
import { isLinuxHost } from '../default-microphone';
import { type FollowedDefault, followDefaultMicrophone } from '../follow-default-microphone';
import { hasLiveAudioTrack, stopTracks } from '../input-only-audio';
import { trackIdentity } from '../live-microphone';
import { clearMeetingNotices } from '../meeting-notices';
import { showMeetingMicNotice } from '../mic-notice';
import { COMPUTER_AUDIO_NOTICE, showComputerAudioNotice } from './computer-audio-notice';
import {
  type WantedMicrophone,
  announceMicrophone,
  findMicrophoneAgain,
  openMeetingMicrophone,
} from './meeting-microphone';
import { applyMute } from './mic-mute';
import type { Side, SourceMix } from './source-mix';
import { keepSystemAudio, openSystemAudioStream } from './system-audio';

/** Both sides of a call as they are recorded. */
export interface MixedCapture {
  /** Aborted at the end. */
  readonly signal: AbortSignal;
  readonly mix: SourceMix;
  /** What goes in now. */
  readonly sources: Record<Side, MediaStream>;
  wanted: WantedMicrophone;
  /** Tells who records what is heard now. */
  readonly tell: () => void;
}

export interface SourceWatcher {
  /** Ends the stream before. False when the new one can't be heard, and then it is stopped. */
  readonly replace: (side: Side, stream: MediaStream) => boolean;
  /** Looks for what is missing, if anything is. */
  readonly recover: () => void;
  /** True while it looks for something, or somebody changes a side with `hold`. */
  readonly isBusy: () => boolean;
  /** Does something with a side that may end its stream, which is nothing to recover from then. */
  readonly hold: (work: () => Promise<void>) => Promise<void>;
}

const CONTEXT = 'audio.meeting.recovery';
const BOTH: readonly Side[] = ['mic', 'system'];
const TRIES = 2;
/** A device that has just joined may need a moment, and some change once more as they are opened. */
const JOINING_MS = 300;
const RETRY_MS = [1000, 2000, 4000, 8000];
const MAX_RETRY_MS = 10_000;

/** `adoptStandby` takes the computer's sound from where it is ready already, if it is. */
export function watchSources(capture: MixedCapture, adoptStandby: () => boolean): SourceWatcher {
  const { signal, mix, sources, tell } = capture;
  const isMissing = (side: Side) => !hasLiveAudioTrack(sources[side]);
  let isBusy = false;
  let hasNewDevices = false;
  let failures = 0;
  let retry: ReturnType<typeof setTimeout> | undefined;

  const recover = async (sides = BOTH): Promise<void> => {
    if (isBusy || signal.aborted || !sides.some(isMissing)) return;
    isBusy = true;
    clearTimeout(retry);
    hasNewDevices = false;
    const before = { ...sources };
    for (let tries = 1; tries <= TRIES && sides.some(isMissing) && !signal.aborted; tries += 1) {
      if (tries > 1) await abortableDelay(signal, JOINING_MS).catch(() => undefined);
      const restore = { mic: () => restoreMicrophone(capture, watcher, tries === TRIES), system: restoreSystem };
      // Side by side, because a headset may take seconds to open.
      await Promise.all(sides.filter(isMissing).map((side) => restore[side]()));
    }
    isBusy = false;
    if (signal.aborted) return;
    const isNews = failures === 0 || BOTH.some((side) => sources[side] !== before[side]);
    failures = BOTH.some(isMissing) ? failures + 1 : 0;
    if (isNews) tell();
    tellPerson(isMissing, failures === 1);
    // The computer's sound may need the person's consent each time, so only new devices make this ask for it again.
    if (hasNewDevices) retry = setTimeout(recover, JOINING_MS);
    else if (isMissing('mic')) retry = setTimeout(() => void recover(['mic']), RETRY_MS[failures - 1] ?? MAX_RETRY_MS);
  };

  const restoreSystem = async () => {
    if (adoptStandby()) return;
    try {
      watcher.replace('system', await openSystemAudioStream(signal));
    } catch (failure) {
      if (signal.aborted) return;
      if (isLinuxHost()) reportError(CONTEXT, failure);
      else logErrorOnly(CONTEXT, failure);
    }
  };

  const listen = (stream: MediaStream) => {
    for (const track of stream.getAudioTracks()) track.addEventListener('ended', () => void recover(), { signal });
  };
  const watcher: SourceWatcher = {
    replace(side, stream) {
      const earlier = sources[side];
      if (earlier === stream) return true;
      try {
        signal.throwIfAborted();
        if (side === 'mic') applyMute(stream);
        mix.connect(side, stream);
      } catch (failure) {
        stopTracks(stream);
        if (!signal.aborted) reportError(CONTEXT, failure);
        return false;
      }
      sources[side] = stream;
      if (side === 'system') keepSystemAudio(stream);
      stopTracks(earlier);
      listen(stream);
      return true;
    },
    recover: () => void recover(),
    isBusy: () => isBusy,
    async hold(work) {
      isBusy = true;
      try {
        await work();
      } finally {
        isBusy = false;
        void recover();
      }
    },
  };

  for (const side of BOTH) listen(sources[side]);
  const { devicesChanged } = followDefault(capture, watcher);
  const noticeDevices = () => {
    hasNewDevices = true;
    void recover();
    devicesChanged();
  };
  navigator.mediaDevices.addEventListener('devicechange', noticeDevices, { signal });
  return watcher;
}

function tellPerson(isMissing: (side: Side) => boolean, isFirst: boolean): void {
  if (isMissing('system')) showComputerAudioNotice(translateNow('meetingNotice.computerAudioLost'));
  else clearMeetingNotices([COMPUTER_AUDIO_NOTICE]);
  if (isMissing('mic') && isFirst) {
    showMeetingMicNotice({ message: translateNow('meetingNotice.micGone'), tone: 'warning' });
  }
}

/** Takes the default one where the wanted one is gone. On Linux that waits for a second look, because a headset may only be changing. */
async function restoreMicrophone(capture: MixedCapture, { replace }: SourceWatcher, isLastTry: boolean): Promise<void> {
  const { signal, sources, wanted } = capture;
  const before = sources.mic;
  const byDefault = { device: null };
  try {
    const found = isLinuxHost() ? await findMicrophoneAgain(wanted, signal) : byDefault;
    const next = found ?? (isLastTry ? byDefault : wanted);
    const { stream } = await openMeetingMicrophone(next.device, signal, true);
    // The person may have chosen another one meanwhile.
    if (sources.mic !== before) return stopTracks(stream);
    if (!replace('mic', stream)) return;
    capture.wanted = next;
    announceMicrophone(stream, null, () => sources.mic === stream);
  } catch (failure) {
    if (!signal.aborted) logErrorOnly(CONTEXT, failure);
  }
}

function followDefault(capture: MixedCapture, { replace, isBusy }: SourceWatcher): FollowedDefault {
  const { signal, sources } = capture;
  const isOnDefault = () => capture.wanted.device === null || capture.wanted.device === automaticRecord()?.use;
  return followDefaultMicrophone({
    signal,
    ready: () => (isBusy() ? 'later' : isOnDefault()),
    input: () => sources.mic,
    open: async () => (await openMeetingMicrophone(null, signal, true)).stream,
    swap(stream) {
      const left = trackIdentity(sources.mic);
      if (!replace('mic', stream)) return false;
      capture.wanted = { device: null };
      announceMicrophone(stream, left, () => sources.mic === stream);
      return true;
    },
  });
}
