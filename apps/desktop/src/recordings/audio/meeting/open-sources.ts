/**
 * Opens both sides of a call. The computer's sound comes first, because opening a headset's microphone may take it away again; without
 * it the microphone does alone.
 */
import { useNotificationsStore } from '@/foundation/failures/notifications';
import { translateNow } from '@/recordings/translate';
import { notifyChosenMicFailed } from '../chosen-input';
import { isLinuxHost } from '../default-microphone';
import { stopTracks } from '../input-only-audio';
import { clearMeetingNotices, dismissMeetingNotices, showMeetingNotice } from '../meeting-notices';
import { SYSTEM_AUDIO_CONTEXT as CONTEXT, reportSystemAudioFailure } from './computer-audio-notice';
import { currentVirtualSource } from './linux-system-audio';
import { type WantedMicrophone, openMeetingMicrophone, prepareHeadset } from './meeting-microphone';
import { openSystemAudioStream, stopSystemAudio, verifyLinuxSystemSource } from './system-audio';

interface OpenedSources {
  readonly mic: MediaStream;
  readonly wanted: WantedMicrophone;
  readonly system: SystemSound;
}

interface SystemSound {
  readonly stream?: MediaStream;
  /** Why there is none, for people. */
  readonly failure?: string;
}

/**
 * Opens the microphone and the computer's sound. After a failure, `stopSystemAudio` stops what is open of the latter.
 */
export async function openSources(chosen: string | null, signal: AbortSignal): Promise<OpenedSources> {
  const prepared = await prepareHeadset(chosen, signal);
  const first = await openSystemSound(signal, 0);
  const early = first.stream ? first : await openSystemSound(signal, 1);
  const { stream: mic, fellBack } = await openMeetingMicrophone(prepared.device, signal);
  try {
    if (chosen && !prepared.device) void notifyChosenMicFailed(chosen, true);
    const system = await checkSystemSound(early, signal);
    tellOfSplitPlayback(system);
    return { mic, wanted: fellBack ? { device: null } : prepared, system };
  } catch (failure) {
    stopTracks(mic);
    throw failure;
  }
}

async function openSystemSound(signal: AbortSignal, attempt: number): Promise<SystemSound> {
  try {
    return { stream: await openSystemAudioStream(signal) };
  } catch (failure) {
    signal.throwIfAborted();
    return { failure: reportSystemAudioFailure(failure, attempt) };
  }
}

/**
 * Checks the computer's sound again once the microphone is open: it may be gone, play elsewhere, or on Linux only now
 * be there.
 */
async function checkSystemSound(early: SystemSound, signal: AbortSignal): Promise<SystemSound> {
  if (!early.stream && !isLinuxHost()) return early;
  try {
    // The same stream, unless that has ended.
    const stream = await verifyLinuxSystemSource(await openSystemAudioStream(signal), signal);
    // What failed before has been solved.
    dismissMeetingNotices([CONTEXT]);
    return { stream };
  } catch (failure) {
    signal.throwIfAborted();
    await stopSystemAudio();
    // Where there was none before, the person has read why.
    return early.stream ? { failure: reportSystemAudioFailure(failure, 1) } : early;
  }
}

const SPLIT_PLAYBACK = 'splitPlayback';

function tellOfSplitPlayback({ stream }: SystemSound): void {
  if (currentVirtualSource()?.captureReason !== 'split-playback') return clearMeetingNotices([SPLIT_PLAYBACK]);
  const message = translateNow('audioNotice.splitPlayback');
  useNotificationsStore.getState().push({ context: CONTEXT, message }, 'warning');
  if (stream) showMeetingNotice({ kind: SPLIT_PLAYBACK, tone: 'warning', icon: 'speaker_group', message });
}
