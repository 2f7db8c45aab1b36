/** The ways by which sound comes into a live recording: from the microphone, from what the computer plays, or from both. */
import {
  cancelMeetingCaptureWaits,
  closeMeetingCapture,
  meetingChannelCount,
  meetingSourceStatus,
  openMeetingCapture,
  type SourceStatus,
} from '@/recordings/audio/meeting/meeting-audio';
import { openSystemAudioStream, resetCaptureAbort, stopSystemAudio } from '@/recordings/audio/meeting/system-audio';
import {
  cancelLiveMicRequests,
  closeMicRelay,
  openMicrophoneStream,
  type RelayEvent,
} from '@/recordings/audio/live-microphone';
import type { CaptureMode, LiveSource } from '../live-state';

export interface SoundTold {
  /** After the start. */
  readonly onMode: (mode: CaptureMode | null) => void;
  readonly onMicrophone: (event: RelayEvent) => void;
}

export interface SoundRoute {
  readonly open: (device: string | null, told: SoundTold, signal: AbortSignal) => Promise<MediaStream>;
  readonly modeNow: () => CaptureMode | null;
  /** Two where each side has its own. */
  readonly channels: () => 1 | 2;
  /** Nothing takes the place of a track that ends. */
  readonly endsWithTracks: boolean;
  /** Ends what is being opened. What sounds goes on. */
  readonly cancelWaits: () => void;
  readonly close: () => Promise<void>;
}

const bothSides: SoundRoute = {
  open: (device, { onMode }) => openMeetingCapture(device, (status) => onMode(modeOf(status))),
  modeNow: () => modeOf(meetingSourceStatus()),
  channels: meetingChannelCount,
  endsWithTracks: false,
  cancelWaits: cancelMeetingCaptureWaits,
  close: closeMeetingCapture,
};

const computer: SoundRoute = {
  open: (_device, _told, signal) => openSystemAudioStream(signal),
  modeNow: () => 'system',
  channels: () => 1,
  endsWithTracks: true,
  cancelWaits: resetCaptureAbort,
  close: stopSystemAudio,
};

const microphone: SoundRoute = {
  open: (device, { onMicrophone }) => openMicrophoneStream(device, onMicrophone),
  modeNow: () => 'mic',
  channels: () => 1,
  endsWithTracks: true,
  cancelWaits: cancelLiveMicRequests,
  close: async () => closeMicRelay(),
};

export function soundRouteOf(source: LiveSource, withMicrophone: boolean): SoundRoute {
  if (source === 'mic') return microphone;
  return withMicrophone ? bothSides : computer;
}

function modeOf({ mic, system }: SourceStatus): CaptureMode | null {
  if (mic) return system ? 'system+mic' : 'mic-only';
  return system ? 'system' : null;
}
