/** Tells the person which side of a conversation is recorded, whenever that changes. */
import { useNotificationsStore } from '@/foundation/failures/notifications';
import type { RelayEvent } from '@/recordings/audio/live-microphone';
import { isMicMuted } from '@/recordings/audio/meeting/meeting-audio';
import {
  dismissMeetingNotices,
  MIC_DISCONNECTED_NOTICE,
  MIC_FOLLOWED_NOTICE,
  NOTHING_RECORDED_NOTICE,
  reportCaptureProblem,
} from '@/recordings/audio/meeting-notices';
import { announceMicSwitch } from '@/recordings/audio/mic-notice';
import { closeMeetingAlerts, raiseMeetingAlert } from '@/recordings/capture/meeting-alerts';
import { translateNow } from '@/recordings/translate';
import type { LiveMachine } from './live-machine';
import { hasAudioInput } from './live-resume';
import { type CaptureMode, isRecording } from '../live-state';

/** `isCurrent`: the sound still comes from there. */
export function followSides({ get, set, pauses }: LiveMachine, isCurrent: () => boolean) {
  // Asked again at every event and after each wait, so that a late event of a stretch that has
  // ended, or that is being stopped, changes nothing on the screen.
  const isHeard = () => isCurrent() && !get().stopping;

  const onMode = (mode: CaptureMode | null) => {
    if (!isHeard() || !isRecording(get())) return;
    // These two modes lack nothing, so the warning and its alerts go. "system", "mic-only" and
    // null go on below.
    if (mode === 'system+mic' || mode === 'mic') {
      set({ captureMode: mode, captureWarning: null });
      closeMeetingAlerts(['inputLost', 'systemLost', 'systemLostMuted']);
      return dismissMeetingNotices([NOTHING_RECORDED_NOTICE]);
    }
    // With the computer's sound gone and the microphone muted, nobody is recorded although the
    // mode isn't null. That case gets its own text, an error notice in place of a warning, and its
    // own alert.
    const isMuted = mode === 'mic-only' && isMicMuted();
    const captureWarning = translateNow(isMuted ? 'meetingMute.systemLost' : LOST[mode ?? 'none']);
    set({ captureMode: mode, captureWarning });
    if (mode !== 'mic-only') dismissMeetingNotices([MIC_FOLLOWED_NOTICE]);
    if (isMuted) {
      const message = translateNow('meetingMute.nothingRecorded');
      reportCaptureProblem({ message, context: NOTHING_RECORDED_NOTICE }, 'error');
    } else {
      const told = { message: captureWarning, context: 'audio.meeting.sourceLost' };
      useNotificationsStore.getState().push(told, 'warning');
    }
    // Returns before the alert below, because pauseFor raises "inputPaused" itself.
    if (mode === null) return void pauses.pauseFor('input');
    raiseMeetingAlert(isMuted ? 'systemLostMuted' : mode === 'mic-only' ? 'systemLost' : 'inputLost');
  };

  const onMicrophone = (event: RelayEvent) => {
    if (!isHeard()) return;
    if (event.type === 'lost') {
      const message = translateNow('liveMic.lost');
      set({ captureWarning: message });
      dismissMeetingNotices([MIC_FOLLOWED_NOTICE]);
      reportCaptureProblem({ message, context: MIC_DISCONNECTED_NOTICE }, 'warning');
      // Listing the devices takes a while, so the warning is shown first and the alert follows
      // only once it is known whether another microphone is there.
      return void tellOutside();
    }
    set({ captureWarning: null });
    closeMeetingAlerts(['inputLost']);
    const name = event.label || translateNow('liveMic.default');
    reportCaptureProblem({ message: translateNow('liveMic.switched', { name }), context: MIC_FOLLOWED_NOTICE }, 'info');
    void announceMicSwitch(name, event.left, isHeard);
  };
  const tellOutside = async () => {
    // Then nobody would be recorded, however long one waits.
    if (!(await hasAudioInput())) return onMode(null);
    // A microphone may have taken over during the wait. That clears captureWarning, and then no
    // alert is due.
    if (isHeard() && get().captureWarning) raiseMeetingAlert('inputLost');
  };

  return { onMode, onMicrophone };
}

/**
 * The keys name what is still recorded, the texts what is lost: "system" leads to "micLost". A
 * mode of null is looked up as "none".
 */
const LOST = {
  none: 'audio.meeting.sourcesLost',
  system: 'audio.meeting.micLost',
  'mic-only': 'audio.meeting.systemLost',
} as const;
