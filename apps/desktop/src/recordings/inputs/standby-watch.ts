/** Opens, adopts and drops the second recorder of the computer's sound as `standbyStep` asks for it. One opening at a time. */
import { appendErrorLog } from '@/foundation/failures/error-log';
import { logErrorOnly, reportError } from '@/foundation/failures/report-error';
import { within } from '@/foundation/failures/abort';
import { hasLiveAudioTrack } from '@/recordings/audio/input-only-audio';
import type { StandbyMode } from '@/recordings/audio/meeting/standby-sound';
import { translateNow } from '@/recordings/translate';
import type { MeetingDependencies } from './input-health-dependencies';
import type { LevelReaders } from './level-readers';
import { NO_STANDBY, STANDBY_ENDS, type Standby, isSilenceCovered, standbyStep } from './standby-step';

/**
 * What the caller knows at one moment. The level of the second recorder, whether it has ended and
 * whether one is opening are added here.
 */
interface SystemLook {
  readonly now: number;
  readonly system: MediaStream;
  readonly systemLevel: number;
  readonly zerosSince: number | undefined;
  readonly stream: MediaStream | null;
}

export interface StandbyWatch {
  readonly look: (look: SystemLook) => void;
  readonly noteDevices: () => void;
  /** For a person who asks for it. Answers whether the sound could be opened anew. */
  readonly retry: (zerosSince: number | undefined) => Promise<boolean>;
  readonly isSilenceCovered: (since: number) => boolean;
  readonly state: () => Standby;
}

/**
 * An opening that hangs counts as failed after this time. Until it settles, no other one is
 * started by a look.
 */
const OPEN_MS = 15_000;

/**
 * Watches the second recorder of the computer's sound. The last argument says how well it did earlier in the same
 * meeting.
 */
export function watchStandby(
  { standby: door, now }: Pick<MeetingDependencies, 'standby' | 'now'>,
  readers: LevelReaders,
  signal: AbortSignal,
  { wasHeard, misses }: Pick<Standby, 'wasHeard' | 'misses'> = NO_STANDBY,
): StandbyWatch {
  // Only how well it hears carries over. Openings, ends and proofs start anew.
  let state: Standby = { ...NO_STANDBY, wasHeard, misses };
  let opening: Promise<boolean> | undefined;

  const open = async (mode: StandbyMode, zerosSince: number | undefined): Promise<boolean> => {
    try {
      const hearsAllDevices = await within(door.open(mode), OPEN_MS, 'SYSTEM_AUDIO_OPEN_TIMEOUT');
      // Spreads the state as it is after the wait, since looks go on while the recorder opens. The
      // silence counts as shared only if this one hears all devices.
      state = { ...state, hearsAllDevices, coveredSince: hearsAllDevices ? zerosSince : undefined };
      return true;
    } catch (failure) {
      // The watch is over, so a failure now is neither logged nor told.
      if (signal.aborted) return false;
      // What was opened without being asked for fails quietly; only a person who pressed retry
      // gets a message.
      if (mode !== 'retry') logErrorOnly('audio.meeting.systemStandby', failure);
      else {
        const message = translateNow('meetingSystemLost.retryFailed');
        reportError('audio.meeting.systemRetry', failure, { message });
      }
      return false;
    }
  };
  const start = (mode: StandbyMode, zerosSince: number | undefined) => {
    // Clears the mark only if it is still its own, so that an opening that ends late can't hide a
    // newer one.
    const own = open(mode, zerosSince).finally(() => (opening = opening === own ? undefined : opening));
    opening = own;
    return own;
  };

  const drop = () => {
    door.drop();
    // Exactly three, so this is logged once and not at each further end. The count starts again
    // when the devices change.
    if (state.ends !== STANDBY_ENDS) return;
    appendErrorLog('audio.meeting.systemStandby', 'SYSTEM_AUDIO_STANDBY_KEEPS_ENDING', `${state.ends} times`);
  };
  const adopt = () => {
    if (door.adopt()) appendErrorLog('audio.meeting.systemFollowed', 'MEETING_SYSTEM_AUDIO_FOLLOWED', '');
  };

  return {
    look({ stream, ...look }) {
      // No stream isn't the same as one that ended: only the latter counts as an end.
      const hasEnded = stream !== null && !hasLiveAudioTrack(stream);
      const level = hasEnded ? null : readers.read(stream);
      const step = standbyStep(state, { ...look, stream, level, hasEnded, isOpening: opening !== undefined });
      // Stored before the task runs, because `drop` reads the new count of ends, and an opening
      // builds on this state.
      state = step.standby;
      if (step.task === 'drop') drop();
      else if (step.task === 'adopt') adopt();
      else if (step.task) void start(step.task.open, look.zerosSince);
    },
    // New devices are a new chance, also for a recorder that was given up after three ends.
    noteDevices: () => void (state = { ...state, devicesChangedAt: now(), ends: 0 }),
    async retry(zerosSince) {
      // Waits for the one under way, whatever comes of it, so that two never open at once.
      await opening;
      if (signal.aborted) return false;
      // Noted as opened for this silence, so that the next looks don't open one again right after
      // it. Whether the silence is shared is open until the new recorder is there.
      state = { ...state, openedFor: zerosSince, lastOpenAt: now(), coveredSince: undefined };
      return start('retry', zerosSince);
    },
    isSilenceCovered: (since) => isSilenceCovered(state, since),
    state: () => state,
  };
}
