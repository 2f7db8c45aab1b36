/** Keeps both sides of a call heard while devices come and go, and follows a new default microphone. */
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
import { type SourceRecovery, createSourceRecovery } from './source-recovery';
import { keepSystemAudio, openSystemAudioStream } from './system-audio';

/** Both sides of a call as they are recorded. */
export interface MixedCapture {
  /** Aborted at the end. */
  readonly signal: AbortSignal;
  readonly mix: SourceMix;
  /** What goes in now. */
  readonly sources: Record<Side, MediaStream>;
  wanted: WantedMicrophone;
  /** Tells who records what is heard now. Unless `always`, only what they haven't been told yet. */
  readonly tell: (always: boolean) => void;
}

export interface SourceWatcher extends Pick<SourceRecovery, 'recover' | 'isBusy' | 'hold'> {
  /** Ends the stream before. False when the new one can't be heard, and then it is stopped. */
  readonly replace: (side: Side, stream: MediaStream) => boolean;
}

const CONTEXT = 'audio.meeting.recovery';

/** `adoptStandby` takes the computer's sound from where it is ready already, if it is. */
export function watchSources(capture: MixedCapture, adoptStandby: () => boolean): SourceWatcher {
  const { signal, mix, sources, tell } = capture;
  const isMissing = (side: Side) => !hasLiveAudioTrack(sources[side]);
  let hasReplaced = false;
  let isMicGoneTold = false;

  const replace = (side: Side, stream: MediaStream): boolean => {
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
    hasReplaced = true;
    if (side === 'mic') {
      isMicGoneTold = false;
    } else {
      keepSystemAudio(stream);
      clearMeetingNotices([COMPUTER_AUDIO_NOTICE]);
    }
    stopTracks(earlier);
    for (const track of earlier.getAudioTracks()) track.removeEventListener('ended', recover);
    listen(stream);
    return true;
  };
  const listen = (stream: MediaStream) => {
    for (const track of stream.getAudioTracks()) track.addEventListener('ended', recover, { signal });
  };

  const restoreSystem = async () => {
    if (!adoptStandby()) replace('system', await openSystemAudioStream(signal));
  };
  const { recover, devicesChanged, isBusy, hold } = createSourceRecovery({
    signal,
    isMissing,
    restore: (side, isLastTry) => (side === 'mic' ? restoreMicrophone(capture, replace, isLastTry) : restoreSystem()),
    onFailure(side, failure) {
      if (side === 'system' && isLinuxHost()) reportError(CONTEXT, failure);
      else logErrorOnly(CONTEXT, failure);
    },
    onLook() {
      tell(hasReplaced);
      hasReplaced = false;
      if (isMissing('system')) {
        showComputerAudioNotice(translateNow('meetingNotice.computerAudioLost'), !isMissing('mic'));
      }
      if (isMissing('mic') && !isMicGoneTold) {
        isMicGoneTold = true;
        showMeetingMicNotice({ message: translateNow('meetingNotice.micGone'), tone: 'warning' });
      }
    },
  });
  const watcher: SourceWatcher = { replace, recover, isBusy, hold };

  for (const stream of Object.values(sources)) listen(stream);
  const followed = followDefault(capture, watcher);
  const noticeDevices = () => {
    devicesChanged();
    followed.devicesChanged();
  };
  navigator.mediaDevices.addEventListener('devicechange', noticeDevices, { signal });
  return watcher;
}

/** Takes the default one where the wanted one is gone. On Linux that waits for a second look, because a headset may only be changing. */
async function restoreMicrophone(
  capture: MixedCapture,
  replace: SourceWatcher['replace'],
  isLastTry: boolean,
): Promise<void> {
  const { signal, sources, wanted } = capture;
  const before = sources.mic;
  const byDefault = { device: null };
  const found = isLinuxHost() ? await findMicrophoneAgain(wanted, signal) : byDefault;
  const next = found ?? (isLastTry ? byDefault : wanted);
  const { stream } = await openMeetingMicrophone(next.device, signal, true);
  // The person may have chosen another one meanwhile.
  if (sources.mic !== before) return stopTracks(stream);
  if (!replace('mic', stream)) return;
  capture.wanted = next;
  announceMicrophone(stream, null, () => sources.mic === stream);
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
