/** What the watches over a microphone take from outside, so that hours of a meeting can be tried in a moment. */
import {
  type CaptureStreams,
  adoptStandbySystemStream,
  currentCaptureStreams,
  dropStandbySystemStream,
  openStandbySystemStream,
} from '@/recordings/audio/meeting/meeting-audio';
import type { StandbyMode } from '@/recordings/audio/meeting/standby-sound';
import { createMicLevelReader } from '@/recordings/audio/mic-level';
import { closeSystemNotices, isWindowInFront, showSystemNotice } from '@/recordings/audio/outside-notices';
import type { CreateReader } from './input-signal';
import type { Outside } from './input-warnings';

export interface ListeningDependencies {
  readonly createReader: CreateReader;
  /** In milliseconds, from any start. */
  readonly now: () => number;
}

export interface MeetingDependencies extends ListeningDependencies, Outside {
  /** Those of the capture that runs, or null. */
  readonly inputs: () => CaptureStreams | null;
  readonly standby: {
    /** Answers whether all devices of the computer are heard now. */
    readonly open: (mode: StandbyMode) => Promise<boolean>;
    readonly adopt: () => boolean;
    readonly drop: () => void;
  };
}

export const LISTENING: ListeningDependencies = { createReader: createMicLevelReader, now: () => performance.now() };

export const IN_A_MEETING: MeetingDependencies = {
  ...LISTENING,
  inputs: currentCaptureStreams,
  focused: isWindowInFront,
  systemNotice: showSystemNotice,
  closeSystemNotices,
  standby: { open: openStandbySystemStream, adopt: adoptStandbySystemStream, drop: dropStandbySystemStream },
};
