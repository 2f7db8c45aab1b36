/** What the notices of the recording offer, also where no meeting stands above it. */
import {
  MEETING_PAUSED_NOTICE_ID,
  RETRY_AUDIO_NOTICE_ID,
  runSystemAudioRecovery,
  setNoticeActionResolver,
} from '@/recordings/audio/meeting-notices';
import { reopenMeetingCapture } from '@/recordings/inputs/meeting-input-store';
import { useLiveStore } from '@/recordings/live/live-store';
import { meetingNoVoiceActions } from '@/recordings/meeting/meeting-finish';
import { useMeetingStore } from '@/recordings/meeting/meeting-store';

/** Gives the function that ends it. */
export function answerRecordingNotices(): () => void {
  const { resume, stop } = useLiveStore.getState();
  // Asked with the id of a notice. The meeting store is read at that moment, so a meeting that
  // began after this was set up still gets its own answers.
  setNoticeActionResolver((id) => {
    if (useMeetingStore.getState().active) return meetingNoVoiceActions(id);
    if (id === RETRY_AUDIO_NOTICE_ID) {
      // The run goes through runSystemAudioRecovery, with the reopening of the inputs handed in as
      // the step to carry out.
      const run = () => runSystemAudioRecovery(reopenMeetingCapture);
      return [{ labelKey: 'meetingSystemLost.retry', stays: true, run }];
    }
    // Undefined leaves any other notice without actions from here.
    if (id !== MEETING_PAUSED_NOTICE_ID) return undefined;
    return [
      { labelKey: 'meetingPaused.resume', run: resume },
      { labelKey: 'meetingNoVoice.end', run: () => stop() },
    ];
  });
  // Doesn't bring back whatever was set before, but the resolver that knows meetings alone.
  return () => setNoticeActionResolver(meetingNoVoiceActions);
}
