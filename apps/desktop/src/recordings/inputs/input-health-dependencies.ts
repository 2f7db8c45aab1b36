/** What the watch over a meeting takes from outside, so that hours of it can be tried in a moment. */
import {
  type CaptureStreams,
  adoptStandbySystemStream,
  currentCaptureStreams,
  dropStandbySystemStream,
  openStandbySystemStream,
} from '@/recordings/audio/meeting/meeting-audio';
import type { StandbyMode } from '@/recordings/audio/meeting/standby-sound';
import { closeSystemNotices, isWindowInFront, showSystemNotice } from '@/recordings/audio/outside-notices';
import { LISTENING, type ListeningDependencies } from './input-signal';
import type { Outside } from './input-warnings';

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

export const IN_A_MEETING: MeetingDependencies = {
  ...LISTENING,
  inputs: currentCaptureStreams,
  focused: isWindowInFront,
  systemNotice: showSystemNotice,
  closeSystemNotices,
  standby: { open: openStandbySystemStream, adopt: adoptStandbySystemStream, drop: dropStandbySystemStream },
};
